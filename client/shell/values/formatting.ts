import { LOCALES, writeUngrouped } from '../texts/language.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { quantityLanguageOf } from './quantityLanguage.ts';

const currentLanguage = () => quantityLanguageOf(currentTexts().language);

/** "1200,5": a quantity without thousands separators. */
export const writePlain = (quantity: number) => writeUngrouped(quantity, currentLanguage());

const OPTIONS = { maximumFractionDigits: 6 };
const formats = {
  es: new Intl.NumberFormat(LOCALES.es, OPTIONS),
  en: new Intl.NumberFormat(LOCALES.en, OPTIONS),
};

/** "1.200,5": a quantity as the shop writes it. */
export const formatQuantity = (quantity: number): string => formats[currentLanguage()].format(quantity);
