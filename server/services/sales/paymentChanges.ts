import { receiveInSession, withdrawFromSession } from '../cash/sessionPaymentService.ts';
import type { SaleForm } from './posSaleService.ts';
import {
  collectPayments,
  deletePayments,
  findPayments,
  insertPayments,
  requireMatchingTotal,
  type SalePayment,
} from './salePayments.ts';

/** What the payments must know of a sale, before and after a change. */
interface PaidSale {
  sale_id: number;
  company_id: number;
  sale_date: string;
  payment_method_id: number | null;
  payment_status: string;
  total_amount: number;
}

/** What came in for a sale. An early one has no payments of its own: it was paid whole when it was made. */
export async function findReceived(sale: PaidSale): Promise<SalePayment[]> {
  const payments = await findPayments(sale.sale_id);
  const { payment_method_id, total_amount: amount, sale_date: received_at } = sale;
  const isEarly = payments.length === 0 && sale.payment_status === 'PAID';
  return isEarly && payment_method_id ? [{ payment_method_id, amount, received_at }] : payments;
}

/** Whether money was paid on a sale on credit, or a paid one was paid off that way. */
export function hasCreditPayments(sale: PaidSale, received: readonly SalePayment[]): boolean {
  const isOnAccount = ({ notes }: SalePayment) => /^abono (cuenta|factura)/i.test(notes ?? '');
  return received.some(payment => sale.payment_status === 'PENDING' || isOnAccount(payment));
}

interface PaymentChange {
  sale: PaidSale;
  next: Pick<PaidSale, 'payment_status' | 'total_amount'>;
  received: readonly SalePayment[];
  changes: SaleForm & { total_amount?: unknown };
}

/** The payments that take the place of those received; none when those stay. */
export async function findNewPayments({ sale, next, received, changes }: PaymentChange) {
  const { payments, payment_method_id, payment_status, total_amount, discount, tax } = changes;
  const isAboutPayments =
    Array.isArray(payments) ||
    Boolean(payment_method_id) ||
    [total_amount, discount, tax].some(amount => amount !== undefined);

  if (next.payment_status === 'PENDING') return isAboutPayments || payment_status ? [] : undefined;
  if (isAboutPayments) {
    const form = { payments, payment_method_id: payment_method_id || sale.payment_method_id };
    return collectPayments(form, next.total_amount, sale.company_id);
  }
  if (sale.payment_status === 'PENDING' || sale.total_amount !== next.total_amount) {
    requireMatchingTotal(received, next.total_amount);
  }
  return undefined;
}

/** Money that a register has taken stays in its session and keeps its time, however it is split now. */
export async function replacePayments(
  saleId: number,
  received: readonly SalePayment[],
  payments: readonly SalePayment[],
): Promise<void> {
  await withdrawFromSession(received);
  await deletePayments(saleId);
  const { session_id, received_at } = received[0] ?? {};
  const linked = session_id ? await receiveInSession(session_id, payments) : payments;
  await insertPayments(
    saleId,
    linked.map(payment => ({ ...payment, received_at })),
  );
}
