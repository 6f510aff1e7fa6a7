import { roundMoney } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { SalePayment as StoredPayment } from '../../model/cash/salePayment.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, readDecimal, readKey } from '../../utils/input.ts';
import { findCurrency } from '../access/companyService.ts';
import { notDeleted } from '../deletedRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';

/** A payment for a sale, and the register that received it, if a session was open. */
export interface SalePayment {
  payment_method_id: number;
  /** In pesos, with at most two decimals. */
  amount: number;
  notes?: string | null;
  session_id?: number | null;
  session_method_id?: number | null;
  register_id?: number | null;
  /** Defaults to the current time. */
  received_at?: string | undefined;
  /** Cash cycle in which the payment is already counted. */
  counting_cycle_id?: number | null;
  /** The whole payment on account, of which this is a part. */
  whole_amount?: number | null;
}

/** Reads the payments in a request, which must add up to the total and use the company's payment methods. */
export async function readValidatedPayments(form: JsonRecord, total: number, companyId: number) {
  const currency = await findCurrency(companyId);
  const payments = normalizePayments(form, roundToCurrency(total, currency));
  requireMatchingTotal(payments, total, currency);
  await validatePaymentMethods(companyId, payments);
  return payments;
}

/**
 * Reads the payments of a request. Refuses incomplete ones, which `readPayments` ignores. Without a list, the due amount
 * is one payment.
 */
export function normalizePayments({ payments, payment_method_id }: JsonRecord, due: number): SalePayment[] {
  const given = Array.isArray(payments) ? payments.filter(Boolean) : [];
  const wanted = given.length === 0 && payment_method_id ? [{ payment_method_id, amount: due }] : given;
  if (wanted.length === 0) throw new HttpError(400, 'At least one payment is required');
  return wanted.map(payment => {
    const method = readKey(payment.payment_method_id);
    if (!method) throw new HttpError(400, 'Valid payment method ID is required for all payments');
    const amount = roundMoney(readDecimal(payment.amount) ?? 0);
    if (amount <= 0) throw new HttpError(400, 'Payment amount must be greater than 0');
    return { payment_method_id: method, amount };
  });
}

export function requireMatchingTotal(
  payments: readonly SalePayment[],
  total: number,
  currency: string,
): void {
  if (difference(sumOf(payments), total, currency) !== 0)
    throw new HttpError(400, 'Payments total must match sale total');
}

export const sumOf = (payments: readonly { amount: number }[]) =>
  payments.reduce((sum, { amount }) => sum + amount, 0);

/** Refuses payment methods that do not belong to the company. */
export async function validatePaymentMethods(
  companyId: number,
  payments: readonly SalePayment[],
): Promise<void> {
  const keys = payments.map(payment => payment.payment_method_id);
  const where = { company_id: companyId, payment_method_id: keys, ...notDeleted(PaymentMethod) };
  const methods = await PaymentMethod.findAll({ where, columns: ['payment_method_id'], lock: 'shared' });
  const missing = keys.find(key => !methods.some(method => method.payment_method_id === key));
  if (missing) throw new HttpError(404, `Payment method not found: ${missing}`);
}

/** Stores the payments of a sale, keeping their order. */
export const insertPayments = (sale_id: number, payments: readonly SalePayment[]) =>
  insertPaymentsOfSales(payments.map(payment => ({ ...payment, sale_id })));

/** Like `insertPayments`, for several sales. */
export async function insertPaymentsOfSales(
  payments: readonly (SalePayment & { sale_id: number })[],
): Promise<void> {
  const rows = payments.map(payment => ({
    ...payment,
    received_at: normalizeBusinessDateTime(payment.received_at),
  }));
  await StoredPayment.createMany(rows).catch(rethrowAsHttpError);
}

/** Deletes the payments of a sale, except for `kept`. */
export const deletePayments = (sale_id: number, kept: readonly { sale_payment_id: number }[] = []) =>
  StoredPayment.destroy({ sale_id, sale_payment_id: not(kept.map(payment => payment.sale_payment_id)) });
