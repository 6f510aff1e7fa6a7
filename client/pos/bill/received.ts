import { roundMoney } from '../../../server/utils/amounts.ts';
import { orderTotal } from './cart.ts';
import { isOnCredit, type Payment, type PosTab, type Received } from './posTab.ts';

/** What a saved sale has received: what stays as it is, and what can still be divided anew. */
export function receivedOf(tab: PosTab) {
  const received = tab.restoreMovement?.received ?? [];
  const isFinal = (payment: Received) => payment.is_counted || isOnCredit(tab);
  const plain = ({ payment_method_id, amount }: Received): Payment => ({ payment_method_id, amount });
  return {
    final: received.filter(isFinal).map(plain),
    free: received.filter(payment => !isFinal(payment)).map(plain),
  };
}

/** What is still to be paid of an account; below zero where a saved sale gives money back. */
export const balanceOf = (tab: PosTab): number =>
  roundMoney(
    (tab.restoreMovement?.received ?? []).reduce((left, { amount }) => left - amount, orderTotal(tab)),
  );

/** Whether a saved sale has received money that an open register still holds. */
export const hasFreeMoney = (tab: PosTab) => receivedOf(tab).free.length > 0;

/** Writes amounts as the company sees them. */
export type Money = (amount: number) => string;

export const readsAsNothing = (amount: number, money: Money) => money(Math.abs(amount)) === money(0);
