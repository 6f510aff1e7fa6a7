import { HttpError } from '../../lib/errors.ts';
import { roundMoney } from '../../utils/amounts.ts';
import { readKey } from '../../utils/input.ts';
import type { SaleForm } from './posSaleService.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import {
  hasPaymentList,
  normalizePayments,
  requireMatchingTotal,
  type SalePayment,
  sumOf,
} from './salePayments.ts';
import type { TerminalUser } from './terminalVisibility.ts';

/** What the payments must know of a sale, before and after a change. */
export interface PaidSale {
  sale_id: number;
  company_id: number;
  terminal_id: number | null;
  sale_date: string;
  payment_method_id: number | null;
  payment_status: string;
  status: string;
  total_amount: number;
}

export interface PaymentChange {
  sale: PaidSale;
  next: Omit<PaidSale, 'sale_id' | 'company_id' | 'payment_method_id'>;
  received: readonly ReceivedPayment[];
  changes: SaleForm & { total_amount?: unknown };
  /** Who takes the money. */
  user: TerminalUser;
}

/** The payments that the sale shall have; none when those received stay as they are. */
export function findWanted({
  sale,
  next,
  received,
  changes,
}: PaymentChange): readonly SalePayment[] | undefined {
  const { payments, payment_method_id, payment_status, total_amount, discount, tax } = changes;
  const isAboutPayments =
    Array.isArray(payments) ||
    Boolean(payment_method_id) ||
    [total_amount, discount, tax].some(amount => amount !== undefined);

  if (next.payment_status === 'PENDING') {
    return isAboutPayments || payment_status
      ? findPartPaid(next.total_amount, sale.status === 'CANCELLED' ? [] : received, changes)
      : undefined;
  }
  const wanted = isAboutPayments ? readWanted(sale, next.total_amount, received, changes) : received;
  const isDue = sale.payment_status === 'PENDING' || sale.total_amount !== next.total_amount;
  if (isAboutPayments || isDue) requireMatchingTotal(wanted, next.total_amount);
  // A register may know the money by the time and the place of the sale alone.
  const isMoved = sale.terminal_id !== next.terminal_id || sale.sale_date !== next.sale_date;
  return isAboutPayments || isMoved || sale.status === 'CANCELLED' ? wanted : undefined;
}

/** What is paid of a sale on credit, which lends the rest. What lies in a register stays there if nothing is said. */
function findPartPaid(total: number, received: readonly ReceivedPayment[], { payments }: SaleForm) {
  const paid = hasPaymentList(payments)
    ? normalizePayments({ payments }, total)
    : received.filter(money => money.is_final || money.counting_session_id);
  if (paid.length > 0 && roundMoney(total - sumOf(paid)) <= 0) {
    throw new HttpError(400, 'Esta cuenta ya no tiene saldo pendiente');
  }
  return paid;
}

/** The payments of a request. Without a list, one method covers all but the money that stays as it is. */
function readWanted(
  { payment_method_id: main, status }: PaidSale,
  total: number,
  received: readonly ReceivedPayment[],
  { payments, payment_method_id }: SaleForm,
): readonly SalePayment[] {
  const method = payment_method_id || main;
  const isWhole = hasPaymentList(payments) || status === 'CANCELLED';
  const kept = isWhole ? [] : received.filter(money => money.is_final);
  const rest = roundMoney(total - sumOf(kept));
  if (kept.length > 0 && rest <= 0) {
    return readKey(method) === main ? kept : normalizePayments({ payment_method_id: method }, total);
  }
  return [...kept, ...normalizePayments({ payments, payment_method_id: method }, rest)];
}
