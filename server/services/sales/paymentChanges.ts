import { roundMoney } from '../../utils/amounts.ts';
import { getOpenSessionForTerminal } from '../cash/registerSessionService.ts';
import { receiveInSession, withdrawFromSession } from '../cash/sessionPaymentService.ts';
import type { SaleForm } from './posSaleService.ts';
import {
  collectPayments,
  deletePayments,
  findPayments,
  insertPayments,
  requireMatchingTotal,
  type SalePayment,
  sumOf,
} from './salePayments.ts';

/** What the payments must know of a sale, before and after a change. */
interface PaidSale {
  sale_id: number;
  company_id: number;
  terminal_id: number | null;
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

/**
 * Money that a register has taken stays in its session and keeps its time, however it is split now. What comes on top
 * of it lies in the register that is open today.
 */
export async function replacePayments(
  sale: PaidSale,
  received: readonly SalePayment[],
  payments: readonly SalePayment[],
): Promise<void> {
  const drawers = await findDrawers(sale, received);
  await withdrawFromSession(received);
  await deletePayments(sale.sale_id);
  let left = payments;
  for (const { session_id, received_at, holds } of drawers) {
    const [part, rest] = divideAt(holds, left);
    const linked = session_id ? await receiveInSession(session_id, part) : part;
    await insertPayments(
      sale.sale_id,
      linked.map(payment => ({ ...payment, received_at })),
    );
    left = rest;
  }
}

interface Drawer extends Pick<SalePayment, 'session_id' | 'received_at'> {
  /** How much of the sale's money. */
  holds: number;
}

/** Where the money of a sale lies, in the order in which it came. The last one takes whatever is left. */
async function findDrawers({ terminal_id, company_id }: PaidSale, received: readonly SalePayment[]) {
  const drawers: Drawer[] = [...Map.groupBy(received, payment => payment.session_id).values()].map(
    payments => ({ ...payments[0], holds: roundMoney(sumOf(payments)) }),
  );
  const last = drawers.at(-1)?.session_id;
  const open = last && (await getOpenSessionForTerminal(terminal_id, company_id, { lock: true }));
  const rest = open && open.session_id !== last ? { session_id: open.session_id } : drawers.pop();
  return [...drawers, { ...rest, holds: Number.POSITIVE_INFINITY }];
}

/** The payments up to an amount, and what is beyond it. */
function divideAt(amount: number, payments: readonly SalePayment[]) {
  const upTo: SalePayment[] = [];
  const beyond: SalePayment[] = [];
  let room = amount;
  for (const payment of payments) {
    const part = Math.min(payment.amount, room);
    room = roundMoney(room - part);
    if (part > 0) upTo.push({ ...payment, amount: part });
    if (part < payment.amount) beyond.push({ ...payment, amount: roundMoney(payment.amount - part) });
  }
  return [upTo, beyond] as const;
}
