import { roundMoney } from '../../../shared/amounts.ts';

/** Writes amounts as the company sees them. */
export type Money = (amount: number) => string;

export const readsAsNothing = (amount: number, money: Money) => money(Math.abs(amount)) === money(0);

export const sumOf = (payments: readonly { amount: number }[]) =>
  roundMoney(payments.reduce((sum, { amount }) => sum + amount, 0));
