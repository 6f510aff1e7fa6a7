import type { Translate } from '../../shell/texts/translator.ts';

/** Kinds of measurement units, the most common first. */
export const UNIT_FAMILIES = ['count', 'weight', 'volume', 'length', 'surface', 'package', 'other'] as const;

export function familyLabel(family: string, t: Translate): string {
  const known = UNIT_FAMILIES.find(each => each === family);
  return known ? t(`measurementUnits.families.${known}`) : family;
}
