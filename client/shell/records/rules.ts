import { TYPED_EMAIL } from '../../../server/utils/email.ts';
import type { TextKey, Translate } from '../texts/translator.ts';

/** What a field accepts, and what it says otherwise. Several rules are spread into one. */
export const rulesOf = (t: Translate) => ({
  /** Blanks alone are no answer. */
  required: { validate: (text: string) => text.trim() !== '' || t('validation.required') },
  email: { pattern: { value: TYPED_EMAIL, message: t('validation.emailInvalid') } },
  atLeast: (value: number, message: TextKey) => ({ minLength: { value, message: t(message) } }),
});
