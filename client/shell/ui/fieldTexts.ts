import type { TextKey, Translate } from '../texts/translator.ts';

/** Keys of field labels that have a matching `…Placeholder` text. */
type FieldKey = { [Key in TextKey]: `${Key}Placeholder` extends TextKey ? Key : never }[TextKey];

/** Label and placeholder of a field. An asterisk marks a required one. */
export const fieldTexts = (t: Translate, key: FieldKey, mark?: '*') => ({
  label: mark ? `${t(key)} ${mark}` : t(key),
  placeholder: t(`${key}Placeholder`),
});
