import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import type { SalePayment } from '../cash/salePayments.ts';
import type { ReceivedPayment } from './receivedPayments.ts';

/** As much of a wanted payment as one piece of money covers. What nothing covers has still to be paid. */
export interface Part {
  /** The place of the payment among those that are wanted. */
  row: number;
  payment_method_id: number;
  amount: number;
  from?: ReceivedPayment;
}

/**
 * Finds the money that the wanted payments of a sale are made of. What a closed register has counted, or a debt has
 * received, must be among them as it is. Everything else stays with its method as far as it can, and takes another one
 * where it cannot. Money keeps the cents that nobody reads.
 */
export function divideMoney(
  received: readonly ReceivedPayment[],
  wanted: readonly SalePayment[],
  currency: string,
): Part[] {
  let parts: Part[] = wanted.map(({ payment_method_id, amount }, row) => ({
    row,
    payment_method_id,
    amount,
  }));
  const cover = (from: ReceivedPayment, amount: number, fits: (part: Part) => boolean) => {
    let left = amount;
    parts = parts.flatMap(part => {
      if (part.from || left === 0 || !fits(part)) return part;
      const isAlike = difference(left, part.amount, currency) === 0;
      const covered = isAlike ? left : Math.min(left, part.amount);
      const open = { ...part, amount: isAlike ? 0 : roundMoney(part.amount - covered) };
      left = roundMoney(left - covered);
      return [{ ...part, amount: covered, from }, ...(open.amount > 0 ? [open] : [])];
    });
    return { from, left };
  };
  const coverItsMethod = (money: ReceivedPayment) =>
    cover(money, money.amount, part => part.payment_method_id === money.payment_method_id);

  for (const { from, left } of received.filter(money => money.is_final).map(coverItsMethod)) {
    if (difference(left, 0, currency) > 0) throw new HttpError(400, from.is_counted ? COUNTED : ON_ACCOUNT);
  }
  const open = received.filter(money => !money.is_final).map(coverItsMethod);
  for (const { from, left } of open) cover(from, left, () => true);
  return parts;
}

const COUNTED = 'El dinero que contó una caja cerrada conserva su valor y su método de pago';
const ON_ACCOUNT = 'Lo que ya se abonó a una cuenta fiada conserva su valor y su método de pago';
