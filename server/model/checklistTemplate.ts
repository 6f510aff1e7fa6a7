import { boundedText, integer, json, longText, oneOf } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { hasMany } from '../lib/model/relations.ts';

export interface ChecklistField {
  id: string;
  label: string;
  type: 'check' | 'radio' | 'select' | 'text' | 'textarea' | 'image';
  required: boolean;
  options: string[];
  placeholder: string | null;
  helpText: string | null;
}

/** Form of a company that its staff fill in. */
export const ChecklistTemplate = defineModel('ChecklistTemplate', {
  table: 'checklist_templates',
  key: 'checklist_template_id',
  columns: {
    company_id: integer().references('Company'),
    title: boundedText(1, 180).notEmpty(),
    description: longText().nullable(),
    status: oneOf('draft', 'active', 'archived').default('draft'),
    fields: json<ChecklistField[]>().rule(
      fields => Array.isArray(fields) && fields.length > 0,
      'Checklist fields are required',
    ),
    created_by: integer().nullable().references('User', 'keep').as('creator'),
    updated_by: integer().nullable().references('User', 'keep').as('updater'),
  },
  indexes: [['company_id'], ['status']],
  relations: {
    submissions: hasMany('ChecklistSubmission', 'checklist_template_id'),
  },
});
