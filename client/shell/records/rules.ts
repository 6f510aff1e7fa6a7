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

/** Blanks alone are no answer. */
export const filled = (message: string) => (text: string) => text.trim() !== '' || message;

/** What a field accepts, and what it says otherwise. Several rules are spread into one. */
export const rulesOf = (t: Translate) => ({
  required: { validate: filled(t('validation.required')) },
  email: { pattern: { value: TYPED_EMAIL, message: t('validation.emailInvalid') } },
  atLeast: (value: number, message: TextKey) => ({ minLength: { value, message: t(message) } }),
});

/** Ties a control to a value of the form, and lets it say what is wrong with that. */
export const fieldsOf =
  <Values extends FieldValues>(form: UseFormReturn<Values>) =>
  <Name extends Path<Values>>(name: Name, rules?: RegisterOptions<Values, Name>) => ({
    ...form.register(name, rules),
    error: get<FieldErrors, FieldError | undefined>(form.formState.errors, name)?.message,
  });
