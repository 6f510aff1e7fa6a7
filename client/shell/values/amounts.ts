import { roundMoney } from '../../../server/utils/amounts.ts';

/** "1.234.567", "1,234.50" and "50.000", but not "0.125", where the mark can only be the decimal one. */
const WITH_THOUSANDS = /^(?!0[.,]\d{3}$)\d+([.,])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d*)?$/;
const PLAIN = /^(?=.*\d)\d*[.,]?\d*$/;

/**
 * The money that somebody typed, with points and commas as in Colombia or the other way round. What cannot be read
 * is no amount: the form refuses it and never takes it for 0.
 */
export function readAmount(text: string): number | undefined {
  const typed = text.trim();
  const thousands = WITH_THOUSANDS.exec(typed)?.[1];
  if (!thousands && !PLAIN.test(typed)) return undefined;
  const digits = thousands ? typed.replaceAll(thousands, '') : typed;
  return Number(digits.replace(',', '.'));
}

/** Whether something was typed that means no amount. */
export const isUnreadable = (text: string) => text.trim() !== '' && readAmount(text) === undefined;

/** A quantity that somebody typed. A single mark stands before its decimals: 1.500 is one and a half. */
export function readQuantity(text: string): number | undefined {
  const typed = text.trim();
  return PLAIN.test(typed) ? Number(typed.replace(',', '.')) : readAmount(typed);
}

/** A quantity as the program writes it into a field, without marks between thousands. */
export const writeQuantity = (quantity: number) => String(quantity).replace('.', ',');

const whole = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 0 });
const withCents = new Intl.NumberFormat('es-CO', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount as the program writes it into a field: "5.600" or "5.600,50", which `readAmount` reads back the same. */
export function writeAmount(amount: number): string {
  const rounded = roundMoney(amount);
  return (Number.isInteger(rounded) ? whole : withCents).format(rounded);
}
