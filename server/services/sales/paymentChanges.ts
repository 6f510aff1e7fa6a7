import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { businessDay } from '../../utils/businessTime.ts';
import { type SalePayment, sumOf } from '../cash/salePayments.ts';
import { REGISTER_CLOSED } from '../terminals/saleRegister.ts';
import type { SaleUpdate } from './readSaleUpdate.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import type { SavedSale } from './savedSale.ts';
import { findTargetPayments } from './targetPayments.ts';

type Next = Pick<SavedSale['sale'], 'terminal_id' | 'status' | 'payment_status' | 'total_amount'>;

/**
 * Plans which payments of a sale stay unchanged, are deleted and are created. Undefined if all received payments stay.
 */
export function planPaymentChanges(saved: SavedSale, next: Next, update: SaleUpdate) {
  const { sale, received, currency } = saved;
  // The money of a cancelled sale was returned, so the whole sale is paid again.
  const held = sale.status === 'CANCELLED' ? [] : received;
  const payments = findTargetPayments({ ...saved, held }, next, update);
  if (!payments) return undefined;
  const kept = held.filter(money => money.is_final);
  const rows = allocatePayments(held.toSorted(byAllocationOrder), payments, currency).map(parts =>
    parts.filter(({ from }) => !from?.is_final),
  );
  const parts = rows.flat();
  const register = parts.every(({ from }) => from) ? undefined : findRegister(saved, next, held);
  return {
    kept,
    deleted: kept.length > 0 ? received.filter(money => !money.is_final) : received,
    created: assignSessions(rows, register),
    /** Parts with a new payment method, which still has to be validated. */
    methods: parts.filter(({ payment_method_id, from }) => payment_method_id !== from?.payment_method_id),
    /** Register that takes the additional amount, if there is one. */
    register,
    payment_method_id: (kept[0] ?? payments[0])?.payment_method_id ?? null,
  };
}

/**
 * Allocation order: money of closed cash cycles first, then the oldest. The rest is refunded, so the latest payments
 * are refunded first. The stored order does not help, because it is that of a request.
 */
const byAllocationOrder = (one: ReceivedPayment, other: ReceivedPayment) =>
  Number(other.is_cycle_over) - Number(one.is_cycle_over) || one.received_at.localeCompare(other.received_at);

/** Part of a wanted payment that one received payment covers. Without `from` it still has to be paid. */
interface Part extends SalePayment {
  from?: ReceivedPayment;
}

/**
 * Payment allocation: divides the received money among the wanted payments. Money that a closed register has counted,
 * or that was paid on a debt, must be among them with its amount and method. All other money stays with its method as
 * far as possible, and is allocated to another one otherwise. Cents that the currency does not display are kept.
 */
export function allocatePayments(
  received: readonly ReceivedPayment[],
  wanted: readonly SalePayment[],
  currency: string,
): Part[][] {
  const rows = wanted.map(({ payment_method_id, amount }) => ({
    payment_method_id,
    open: amount,
    parts: [] as Part[],
  }));
  // Stack with the next payment at its end. Covered payments are removed, because a debt may have thousands of them.
  const waiting = rows.toReversed();
  const byMethod = Map.groupBy(waiting, row => row.payment_method_id);
  const cover = (
    from: ReceivedPayment,
    amount: number,
    queue = byMethod.get(from.payment_method_id) ?? [],
  ) => {
    let left = amount;
    for (let row = queue.at(-1); row && left > 0; row = queue.at(-1)) {
      const { payment_method_id, open } = row;
      const isAlike = open > 0 && difference(left, open, currency) === 0;
      const covered = isAlike ? left : Math.min(left, open);
      if (covered > 0) row.parts.push({ payment_method_id, amount: covered, from });
      row.open = isAlike ? 0 : roundMoney(open - covered);
      left = roundMoney(left - covered);
      if (row.open === 0) queue.pop();
    }
    return { from, left };
  };
  for (const money of received.filter(({ is_final }) => is_final)) {
    const { left } = cover(money, money.amount);
    if (difference(left, 0, currency) > 0) throw new HttpError(400, money.is_counted ? COUNTED : ON_ACCOUNT);
  }
  const free = received.filter(({ is_final }) => !is_final).map(money => cover(money, money.amount));
  for (const { from, left } of free) cover(from, left, waiting);
  return rows.map(({ payment_method_id, open, parts }) =>
    open > 0 ? [...parts, { payment_method_id, amount: open }] : parts,
  );
}

const COUNTED = 'El dinero que contó una caja cerrada conserva su valor y su método de pago';
const ON_ACCOUNT = 'Lo que ya se abonó a una cuenta fiada conserva su valor y su método de pago';

type ReceivingRegister = Pick<ReceivedPayment, 'session_id'> & { terminal_id: number | null };

/**
 * Register for the additional amount, which is paid now at the terminal of the sale. A sale without a terminal has no
 * register of its own and uses that of its last payment that is not counted yet.
 */
function findRegister(
  { registers }: SavedSale,
  { terminal_id }: Next,
  held: readonly ReceivedPayment[],
): ReceivingRegister {
  const register = terminal_id
    ? registers.findLast(each => each.terminal_id === terminal_id && each.status === 'OPEN')
    : held.findLast(money => !money.is_counted);
  if (terminal_id && !register) throw new HttpError(400, REGISTER_CLOSED);
  return { terminal_id, session_id: register?.session_id ?? null };
}

/**
 * Assigns register session, date and cash cycle to the payments. Received money keeps its own. An additional amount is
 * merged into a payment of the same method in the open register if that is from today and its cash cycle is still open.
 * Otherwise it becomes a separate payment.
 */
function assignSessions(rows: readonly Part[][], register?: ReceivingRegister) {
  const { session_id = null } = register ?? {};
  const isAtHand = ({ from }: Part) =>
    from?.session_id === session_id && !from.is_cycle_over && businessDay(from.received_at) === businessDay();
  return rows.flatMap(parts => {
    const payment = parts.find(isAtHand)?.from;
    const placeOf = ({ from = payment }: Part) =>
      [from?.session_id, from?.received_at, from?.counting_cycle_id].join();
    return [...Map.groupBy(parts, placeOf).values()].map(together => {
      const { payment_method_id, from } = together[0] as Part;
      const place = from ?? payment ?? { session_id, received_at: undefined, counting_cycle_id: null };
      return {
        payment_method_id,
        amount: roundMoney(sumOf(together)),
        notes: from?.notes ?? null,
        session_id: place.session_id,
        received_at: place.received_at,
        counting_cycle_id: place.counting_cycle_id,
      };
    });
  });
}
