import { roundMoney } from '../../server/utils/amounts.ts';
import { readAmount } from '../shell/amounts.ts';
import type { SessionMethod } from './register.ts';

/** One row of a divided payment, as it is typed. */
export interface PaymentRow {
  id: string;
  payment_method_id: number;
  amount: string;
}

export interface Payment {
  payment_method_id: number;
  amount: number;
}

export const sumOf = (payments: readonly Payment[]) =>
  roundMoney(payments.reduce((sum, { amount }) => sum + amount, 0));

/** The rows that say something; undefined when one of them cannot be read. */
export function readRows(rows: readonly PaymentRow[]): Payment[] | undefined {
  const payments = rows
    .filter(row => row.amount.trim())
    .map(({ payment_method_id, amount }) => ({ payment_method_id, amount: readAmount(amount) }));
  const isReadable = (payment: { amount: number | undefined }): payment is Payment =>
    payment.amount !== undefined;
  return payments.every(isReadable) ? payments.filter(({ amount }) => amount > 0) : undefined;
}

/**
 * What stays in the drawers: change is given back from the cash, the last payment first. Undefined when more was
 * paid without cash than is owed, for that cannot be given back.
 */
export function withoutChange(
  payments: readonly Payment[],
  total: number,
  methods: readonly SessionMethod[],
): Payment[] | undefined {
  const isCash = ({ payment_method_id }: Payment) =>
    methods.find(method => method.payment_method_id === payment_method_id)?.payment_method_type === 'CASH';
  let change = roundMoney(sumOf(payments) - total);
  const kept = payments.toReversed().map(payment => {
    const back = change > 0 && isCash(payment) ? Math.min(change, payment.amount) : 0;
    change = roundMoney(change - back);
    return { ...payment, amount: roundMoney(payment.amount - back) };
  });
  return change > 0 ? undefined : kept.toReversed().filter(({ amount }) => amount > 0);
}

/** Notes that a customer is likely to hand over. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
