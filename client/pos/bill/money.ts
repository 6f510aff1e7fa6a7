/*
 * Adds up payment amounts into one rounded sum.
 */
import { roundMoney } from '../../../shared/amounts.ts';

/**
 * Rounds only the final sum; an empty list starts from 0.
 */
export const sumOf = (payments: readonly { amount: number }[]) =>
  roundMoney(payments.reduce((sum, { amount }) => sum + amount, 0));
