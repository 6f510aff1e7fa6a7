import { dateTime, integer, json, oneOf, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** A filled-in checklist. */
export const ChecklistSubmission = defineModel('ChecklistSubmission', {
  table: 'checklist_submissions',
  key: 'checklist_submission_id',
  columns: {
    checklist_template_id: integer().references('ChecklistTemplate').as('template'),
    company_id: integer().references('Company'),
    status: oneOf('draft', 'submitted').default('draft'),
    respondent_user_id: integer().nullable().references('User', 'keep').as('respondent'),
    respondent_name: text(180).nullable(),
    /** Answers by field id. */
    answers: json<Record<string, unknown>>().default({}),
    submitted_at: dateTime().nullable(),
  },
  indexes: [['checklist_template_id'], ['company_id'], ['respondent_user_id'], ['status']],
});
