import { asWritten, difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { normalizePayments, requireMatchingTotal, type SalePayment, sumOf } from '../cash/salePayments.ts';
import type { SaleForm } from './posSaleService.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import type { StoredSale } from './saleChanges.ts';
import type { changedColumns } from './saleColumns.ts';

/** What the payments must know of a change of their sale. */
export interface PaymentChange {
  sale: StoredSale;
  /** The columns as the change leaves them. */
  next: Awaited<ReturnType<typeof changedColumns>>;
  received: readonly ReceivedPayment[];
  changes: SaleForm;
  /** Who takes the money. */
  editor: RequestUser;
  /** That of the company. */
  currency: string;
}

/** The payments that the sale shall have; none when those received stay as they are. */
export function findWanted({
  sale,
  next,
  received,
  changes,
  currency,
}: PaymentChange): readonly SalePayment[] | undefined {
  const { payments, payment_method_id, payment_status, total_amount, discount, tax } = changes;
  const isDue = sale.payment_status === 'PENDING' || sale.total_amount !== next.total_amount;
  const isAboutPayments =
    Array.isArray(payments) ||
    Boolean(payment_method_id) ||
    (isDue && [total_amount, discount, tax].some(amount => amount !== undefined));

  if (next.payment_status === 'PENDING') {
    return isAboutPayments || payment_status
      ? findPartPaid(next.total_amount, sale.status === 'CANCELLED' ? [] : received, changes, currency)
      : undefined;
  }
  const method = payment_method_id || sale.payment_method_id;
  const wanted = isAboutPayments
    ? normalizePayments({ payments, payment_method_id: method }, asWritten(next.total_amount, currency))
    : received;
  if (isAboutPayments || isDue) requireMatchingTotal(wanted, next.total_amount, currency);
  return isAboutPayments || sale.status === 'CANCELLED' ? wanted : undefined;
}

/** What is paid of a sale on credit, which lends the rest. What lies in a register stays there if nothing is said. */
function findPartPaid(
  total: number,
  received: readonly ReceivedPayment[],
  { payments }: SaleForm,
  currency: string,
) {
  const paid =
    Array.isArray(payments) && payments.some(Boolean)
      ? normalizePayments({ payments }, total)
      : received.filter(money => money.is_final || money.session_id);
  if (paid.length > 0 && difference(total, sumOf(paid), currency) <= 0) {
    throw new HttpError(400, 'Esta cuenta ya no tiene saldo pendiente');
  }
  return paid;
}
