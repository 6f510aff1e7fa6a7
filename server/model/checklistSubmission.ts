import { dateTime, integer, json, oneOf, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { belongsTo } from '../lib/model/relations.ts';

/** A checklist that somebody has filled in. */
export const ChecklistSubmission = defineModel('ChecklistSubmission', {
  table: 'checklist_submissions',
  key: 'checklist_submission_id',
  columns: {
    checklist_template_id: integer(),
    company_id: integer(),
    status: oneOf('draft', 'submitted').default('draft'),
    respondent_user_id: integer().nullable().references('users', 'keep'),
    respondent_name: text(180).nullable(),
    /** By the id of the field. */
    answers: json<Record<string, unknown>>().default({}),
    submitted_at: dateTime().nullable(),
  },
  indexes: [['checklist_template_id'], ['company_id'], ['respondent_user_id'], ['status']],
  relations: {
    template: belongsTo('ChecklistTemplate', 'checklist_template_id'),
    company: belongsTo('Company', 'company_id'),
    respondent: belongsTo('User', 'respondent_user_id'),
  },
});
