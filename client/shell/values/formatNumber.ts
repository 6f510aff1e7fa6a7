import { LOCALES } from '../texts/language.ts';
import { currentTexts } from '../texts/useTexts.ts';

/** Formats a number in the language of the user: "1.234,5" in Spanish, "1,234.5" in English. */
export const formatNumber = (value: number, options?: Intl.NumberFormatOptions): string =>
  value.toLocaleString(LOCALES[currentTexts().language], { maximumFractionDigits: 6, ...options });

/** "1234,5": without thousands separators. */
export const formatUngrouped = (value: number) => formatNumber(value, { useGrouping: false });
