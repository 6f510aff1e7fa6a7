import { isOpen, roundMoney } from '../../../server/utils/amounts.ts';
import { newId } from '../../shell/records/newId.ts';
import type { CreditSale } from './records.ts';

/** Where and how a payment on account comes in. */
interface Receipt {
  terminal_id: number;
  payment_method_id: number;
  notes: string;
}

/** The money of a payment that one sale takes. Under its `request_id` the server stores it once. */
export interface Part {
  sale: CreditSale;
  amount: number;
  body: object;
}

export const balanceOf = (sales: readonly CreditSale[]) =>
  roundMoney(sales.reduce((sum, { balance }) => sum + balance, 0));

/** Divides a payment over the sales in their order: each is paid before the next one gets anything. */
export function divide(total: number, sales: readonly CreditSale[], receipt: Receipt): Part[] {
  const { terminal_id, payment_method_id, notes } = receipt;
  let left = roundMoney(total);
  return sales.flatMap(sale => {
    const amount = Math.min(left, sale.balance);
    left = roundMoney(left - amount);
    const payments = [{ payment_method_id, amount, notes }];
    return isOpen(amount) ? { sale, amount, body: { request_id: newId(), terminal_id, payments } } : [];
  });
}

/** Whether the list shows the money of a payment whose answer was lost. */
export function isShown({ sale, amount }: Part, sales: readonly CreditSale[]): boolean {
  const balance = sales.find(({ sale_id }) => sale_id === sale.sale_id)?.balance ?? 0;
  return balance <= roundMoney(sale.balance - amount);
}

export const sumOf = (parts: readonly Part[]) =>
  roundMoney(parts.reduce((sum, { amount }) => sum + amount, 0));
