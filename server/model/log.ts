import { boundedText, integer, labeledKey, longText } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { VALIDATION } from '../utils/constants.ts';

const lowerCase = (text: string) => text.toLowerCase();

/** Entry of the activity log: an action of a signed-in user. Append-only. */
export const Log = defineModel('Log', {
  table: 'logs',
  key: 'log_id',
  columns: {
    user_id: labeledKey('User ID').nullable().references('User', 'keep'),
    /** Company of the user at the time of the action. */
    company_id: integer().nullable().references('Company'),
    action: boundedText(0, VALIDATION.LOG_ACTION_MAX_LENGTH, 'Action must be 255 characters or less')
      .nullable()
      .beforeSave(lowerCase),
    entity_type: boundedText(
      0,
      VALIDATION.LOG_ENTITY_TYPE_MAX_LENGTH,
      'Entity type must be 50 characters or less',
    )
      .nullable()
      .beforeSave(lowerCase),
    entity_id: labeledKey('Entity ID').nullable(),
    description: longText().nullable().truncated(),
  },
  stamps: 'created',
  indexes: [
    ['user_id'],
    // For the filters of a company's activities, and for the lists of their values.
    ['company_id', 'action', 'created_at'],
    ['company_id', 'entity_type', 'created_at'],
    ['entity_id'],
    ['created_at'],
    ['entity_type', 'entity_id'],
    ['user_id', 'created_at'],
    ['company_id', 'created_at'],
  ],
});
