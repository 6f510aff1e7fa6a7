import { difference, roundToCurrency } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { normalizePayments, requireMatchingTotal, type SalePayment, sumOf } from '../cash/salePayments.ts';
import type { PaymentInstruction, SaleUpdate } from './readSaleUpdate.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import type { SavedSale } from './savedSale.ts';

/** A saved sale with the payments that it still has. */
type Held = SavedSale & { held: readonly ReceivedPayment[] };
type Next = Pick<SavedSale['sale'], 'status' | 'payment_status' | 'total_amount'>;
type Way = Exclude<PaymentInstruction, { by: 'sum' }>;

/** Payments that the sale has after the update; undefined if the received ones stay unchanged. */
export function findTargetPayments(
  saved: Held,
  next: Next,
  { money, payment_status }: SaleUpdate,
): readonly SalePayment[] | undefined {
  const { sale } = saved;
  const isDue = sale.payment_status === 'PENDING' || sale.total_amount !== next.total_amount;
  const way: Way = money.by === 'sum' ? { by: isDue ? 'method' : 'nothing' } : money;
  if (next.payment_status === 'PENDING') {
    return way.by === 'nothing' && !payment_status ? undefined : payPart(saved, next, way);
  }
  if (way.by !== 'nothing') return payAll(saved, next, way);
  if (isDue) requireMatchingTotal(saved.received, next.total_amount, saved.currency);
  const isTakenUp = sale.status === 'CANCELLED' && next.status !== 'CANCELLED';
  return isTakenUp ? saved.received : undefined;
}

function payAll({ sale, currency }: Held, { total_amount }: Next, way: Exclude<Way, { by: 'nothing' }>) {
  const method = way.by === 'method' && way.payment_method_id;
  const form = way.by === 'payments' ? way : { payment_method_id: method || sale.payment_method_id };
  const paid = normalizePayments(form, roundToCurrency(total_amount, currency));
  requireMatchingTotal(paid, total_amount, currency);
  return paid;
}

/** Payments of a sale that stays partly on credit. If the update names none, payments in registers stay. */
function payPart({ held, currency }: Held, { total_amount }: Next, way: Way) {
  const paid =
    way.by === 'payments'
      ? normalizePayments(way, total_amount)
      : held.filter(money => money.is_final || money.session_id);
  if (paid.length === 0 || difference(total_amount, sumOf(paid), currency) > 0) return paid;
  throw new HttpError(400, 'Esta cuenta ya no tiene saldo pendiente');
}
