import {
  readAmount,
  readQuantity as readClear,
  readPercentage,
  roundMoney,
} from '../../../shared/amounts.ts';
import type { TextKey, Translate } from '../texts/translator.ts';
import { formatNumber } from './formatNumber.ts';
import { writePlain } from './formatting.ts';

export { readAmount } from '../../../shared/amounts.ts';

/** True if a text was typed that is not an amount. */
export const isUnreadable = (text: string) => text.trim() !== '' && readAmount(text) === undefined;

/**
 * Quantities with three digits after their only separator. Users of both languages type point and comma for thousands as
 * well as for decimals, so "1,500" can be fifteen hundred, or one and a half.
 */
const AMBIGUOUS = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

export const isAmbiguous = (text: string) => AMBIGUOUS.test(text.trim());

/** Parses a quantity. Undefined for an ambiguous text: `quantityError` then asks what is meant. */
export const readQuantity = (text: string) => (isAmbiguous(text) ? undefined : readClear(text));

/** Formats a quantity for a field, so that `readQuantity` returns the same number. */
export function writeQuantity(quantity: number): string {
  const written = writePlain(quantity);
  return isAmbiguous(written) ? `${written}0` : written;
}

/** Validation message for a refused quantity. If the text is ambiguous, it asks which quantity is meant. */
export function quantityError(text: string, t: Translate, message: TextKey = 'controls.badQuantity'): string {
  if (!isAmbiguous(text)) return t(message);
  const [before = '', decimals = ''] = text.trim().split(/[.,]/);
  const readings = { whole: before + decimals, fraction: writeQuantity(Number(`${before}.${decimals}`)) };
  return t('controls.unclearQuantity', readings);
}

/** Parses a number that may be negative. */
export function readSigned(text: string, read: (text: string) => number | undefined): number | undefined {
  const typed = text.trim();
  const number = read(typed.replace(/^-\s*/, ''));
  return number && typed.startsWith('-') ? -number : number;
}

const whole = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 0 });
const withCents = new Intl.NumberFormat('es-CO', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Formats an amount for a field, "5.600" or "5.600,50", so that `readAmount` returns the same number. */
export function writeAmount(amount: number): string {
  const rounded = roundMoney(amount);
  return (Number.isInteger(rounded) ? whole : withCents).format(rounded);
}

/** Formats a percentage for a field, "8,875" or "8.875", so that `readPercentage` returns the same number. */
export const writePercentage = (percentage: number) =>
  formatNumber(percentage, { maximumFractionDigits: 4, useGrouping: false });

/** Parser, formatter and validation message for each kind of number that users type. */
export const numberKinds = {
  amount: {
    read: readAmount,
    write: writeAmount,
    errorOf: (_: string, t: Translate) => t('controls.badAmount'),
  },
  quantity: { read: readQuantity, write: writeQuantity, errorOf: quantityError },
  percentage: {
    read: readPercentage,
    write: writePercentage,
    errorOf: (_: string, t: Translate) => t('controls.badPercentage'),
  },
};

export type NumberKind = keyof typeof numberKinds;
