import { boundedText, integer, longText } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { VALIDATION } from '../utils/constants.ts';

/** A setting of a company. */
export const Setting = defineModel('Setting', {
  table: 'settings',
  key: 'setting_id',
  columns: {
    company_id: integer().references('Company'),
    setting_key: boundedText(1, VALIDATION.SETTING_KEY_MAX_LENGTH).notEmpty(),
    setting_value: longText().nullable().length(0, VALIDATION.SETTING_VALUE_MAX_LENGTH),
  },
  stamps: 'none',
  unique: [['company_id', 'setting_key']],
  indexes: [['company_id'], ['setting_key']],
});
