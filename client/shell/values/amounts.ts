import { readAmount, roundMoney } from '../../../server/utils/amounts.ts';

export { readAmount, readQuantity } from '../../../server/utils/amounts.ts';

/** Whether something was typed that means no amount. */
export const isUnreadable = (text: string) => text.trim() !== '' && readAmount(text) === undefined;

/** A quantity as the program writes it into a field, without marks between thousands. */
export const writeQuantity = (quantity: number) => String(quantity).replace('.', ',');

const whole = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 0 });
const withCents = new Intl.NumberFormat('es-CO', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount as the program writes it into a field: "5.600" or "5.600,50", which `readAmount` reads back the same. */
export function writeAmount(amount: number): string {
  const rounded = roundMoney(amount);
  return (Number.isInteger(rounded) ? whole : withCents).format(rounded);
}
