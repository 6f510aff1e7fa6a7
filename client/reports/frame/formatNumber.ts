import { currentTexts } from '../../shell/texts/useTexts.ts';

const LOCALES = { es: 'es-CO', en: 'en-US' };

/** "1.234,5" in Spanish and "1,234.5" in English: reports write their numbers in the language of the reader. */
export const formatNumber = (value: number, options?: Intl.NumberFormatOptions): string =>
  value.toLocaleString(LOCALES[currentTexts().language], { maximumFractionDigits: 6, ...options });

/** "1234,5": without marks between thousands. */
export const formatUngrouped = (value: number) => formatNumber(value, { useGrouping: false });
