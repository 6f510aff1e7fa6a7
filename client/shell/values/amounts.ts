import { readAmount, readQuantity as readClear, roundMoney } from '../../../shared/amounts.ts';
import type { Translate } from '../texts/translator.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { writePlain } from './formatting.ts';

export { readAmount } from '../../../shared/amounts.ts';

/** Whether something was typed that means no amount. */
export const isUnreadable = (text: string) => text.trim() !== '' && readAmount(text) === undefined;

/**
 * A quantity with three digits behind its only mark. "1.500" is fifteen hundred where the shop shows it, and one and a
 * half on many keypads. A comma stands before decimals in Spanish, and in English between thousands as well.
 */
const UNCLEAR = { es: /^-?[1-9]\d{0,2}\.\d{3}$/, en: /^-?[1-9]\d{0,2}[.,]\d{3}$/ };

const isUnclear = (text: string) => UNCLEAR[currentTexts().language].test(text.trim());

/** The quantity that a text means. A text that people read in two ways means none: `doubtAbout` asks what is meant. */
export const readQuantity = (text: string) => (isUnclear(text) ? undefined : readClear(text));

/** A quantity as the program writes it into a field, which `readQuantity` reads back the same. */
export function writeQuantity(quantity: number): string {
  const written = writePlain(quantity);
  return isUnclear(written) ? `${written}0` : written;
}

/** Asks which quantity is meant, where a text can mean two. */
export function doubtAbout(text: string, t: Translate): string | undefined {
  if (!isUnclear(text)) return undefined;
  const [before = '', decimals = ''] = text.trim().split(/[.,]/);
  const readings = { whole: before + decimals, fraction: writeQuantity(Number(`${before}.${decimals}`)) };
  return t('controls.unclearQuantity', readings);
}

/** A number that may be below zero. */
export function readSigned(text: string, read: (text: string) => number | undefined): number | undefined {
  const typed = text.trim();
  const number = read(typed.replace(/^-\s*/, ''));
  return number && typed.startsWith('-') ? -number : number;
}

const whole = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 0 });
const withCents = new Intl.NumberFormat('es-CO', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount as the program writes it into a field: "5.600" or "5.600,50", which `readAmount` reads back the same. */
export function writeAmount(amount: number): string {
  const rounded = roundMoney(amount);
  return (Number.isInteger(rounded) ? whole : withCents).format(rounded);
}
