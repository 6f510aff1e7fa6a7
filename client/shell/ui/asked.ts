import type { TextKey, Translate } from '../texts/translator.ts';

/** Where the name of a field stands, with what its control shows before anything is typed beside it. */
type FieldKey = { [Key in TextKey]: `${Key}Placeholder` extends TextKey ? Key : never }[TextKey];

/** The words of a field. A star marks one that has to be filled in. */
export const asked = (t: Translate, key: FieldKey, mark?: '*') => ({
  label: mark ? `${t(key)} ${mark}` : t(key),
  placeholder: t(`${key}Placeholder`),
});
