import {
  type FieldError,
  type FieldErrors,
  type FieldValues,
  get,
  type Path,
  type RegisterOptions,
  type UseFormReturn,
} from 'react-hook-form';
import { TYPED_EMAIL } from '../../../shared/email.ts';
import type { TextKey, Translate } from '../texts/translator.ts';

/** Validation rule: the text is not blank. */
export const requireText = (message: string) => (text: string) => text.trim() !== '' || message;

/** Validation rules with their messages. Several can be combined by spreading. */
export const rulesOf = (t: Translate) => ({
  required: { validate: requireText(t('validation.required')) },
  email: { pattern: { value: TYPED_EMAIL, message: t('validation.emailInvalid') } },
  atLeast: (value: number, message: TextKey) => ({ minLength: { value, message: t(message) } }),
});

/** Registers a control for a value of the form, and adds the validation message. */
export const fieldsOf =
  <Values extends FieldValues>(form: UseFormReturn<Values>) =>
  <Name extends Path<Values>>(name: Name, rules?: RegisterOptions<Values, Name>) => ({
    ...form.register(name, rules),
    error: get<FieldErrors, FieldError | undefined>(form.formState.errors, name)?.message,
  });
