import { readAmount, roundMoney } from '../../../shared/amounts.ts';
import type { Translate } from '../texts/translator.ts';

export { readAmount, readQuantity } from '../../../shared/amounts.ts';

/** Whether something was typed that means no amount. */
export const isUnreadable = (text: string) => text.trim() !== '' && readAmount(text) === undefined;

/** A quantity as the program writes it into a field, without marks between thousands. */
export const writeQuantity = (quantity: number) => String(quantity).replace('.', ',');

const UNCLEAR = /^[1-9]\d{0,2}\.\d{3}$/;

/** Asks what is meant where people read a quantity in two ways: "1.500" is fifteen hundred, or one and a half. */
export function doubtAbout(text: string, t: Translate): string | undefined {
  const typed = text.trim();
  if (!UNCLEAR.test(typed)) return undefined;
  const readings = { whole: typed.replace('.', ''), fraction: writeQuantity(Number(typed)) };
  return t('controls.unclearQuantity', readings);
}

const whole = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 0 });
const withCents = new Intl.NumberFormat('es-CO', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount as the program writes it into a field: "5.600" or "5.600,50", which `readAmount` reads back the same. */
export function writeAmount(amount: number): string {
  const rounded = roundMoney(amount);
  return (Number.isInteger(rounded) ? whole : withCents).format(rounded);
}
