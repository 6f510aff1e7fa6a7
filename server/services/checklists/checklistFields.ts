/*
 * Checks the field definitions of a checklist template and rebuilds each from known properties, so
 * anything else in the request is dropped. The first bad field rejects the whole list with a 400
 * error, and nothing is returned in part.
 */
import { HttpError } from '../../lib/errors.ts';
import type { ChecklistField } from '../../model/checklistTemplate.ts';
import { asJsonRecord, type JsonRecord, trimmedText } from '../../utils/input.ts';

const FIELD_TYPES = ['check', 'radio', 'select', 'text', 'textarea', 'image'] as const;
const TYPES_WITH_OPTIONS = ['radio', 'select'];

/** Validates the fields of a checklist and returns them as they are stored. */
export function sanitizeFields(fields: unknown): ChecklistField[] {
  if (!Array.isArray(fields) || fields.length === 0) {
    throw new HttpError(400, 'At least one checklist field is required');
  }
  return fields.map((field, index) => sanitizeField(asJsonRecord(field), index + 1));
}

function sanitizeField(field: JsonRecord, position: number): ChecklistField {
  const label = trimmedText(field.label);
  if (!label) throw new HttpError(400, `Field ${position} must have a label`);
  const type = FIELD_TYPES.find(each => each === field.type);
  if (!type) throw new HttpError(400, `Field ${label} has an invalid type`);
  // Options that are not an array count as none. Blank ones are dropped before the check below, so
  // ["Yes", " "] leaves one choice and [" "] is refused for a radio or select field.
  const options = Array.isArray(field.options) ? field.options.map(option => trimmedText(option)) : [];
  const choices = options.filter(Boolean);
  if (TYPES_WITH_OPTIONS.includes(type) && choices.length === 0) {
    throw new HttpError(400, `Field ${label} requires at least one option`);
  }
  // The position counts from 1, so a third field sent without an id is stored as `field_3`.
  return {
    id: trimmedText(field.id) || `field_${position}`,
    label,
    type,
    required: Boolean(field.required),
    options: choices,
    placeholder: trimmedText(field.placeholder) || null,
    helpText: trimmedText(field.helpText) || null,
  };
}
