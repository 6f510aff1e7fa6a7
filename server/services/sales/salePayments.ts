/*
 * Takes the payments of a sale from the request to rows of `pos_sale_payments`. Reading checks
 * their form and sum without the database, and a separate query checks that the methods belong to
 * the company. Storing repeats neither check, so both belong before it. Reading returns method and
 * amount alone; notes, session and register reach the table only if a caller adds them in between.
 */
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { PaymentMethod } from '../../model/paymentMethod.ts';
import { amountsMatch } from '../../utils/amounts.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { readDecimal, readKey } from '../../utils/input.ts';

/** Money received for a sale, and the register that took it, where a session was open. */
export interface SalePayment {
  payment_method_id: number;
  amount: number;
  notes?: string | null;
  session_id?: number | null;
  session_method_id?: number | null;
  register_id?: number | null;
}

/** Reads the payments of a request, which must add up to the total. Without any, one of the method pays it all. */
export function normalizePayments(payments: unknown, methodId: unknown, total: number): SalePayment[] {
  const given = Array.isArray(payments) ? payments.filter(Boolean) : [];
  // The single method counts only if no payment is left after empty entries are dropped: `[null]`
  // with method 3 and a total of 50 becomes one payment of 50 by method 3.
  const wanted = given.length === 0 && methodId ? [{ payment_method_id: methodId, amount: total }] : given;
  if (wanted.length === 0) throw new HttpError(400, 'At least one payment is required');
  const read = wanted.map(({ payment_method_id, amount }) => {
    const method = readKey(payment_method_id);
    if (!method) throw new HttpError(400, 'Valid payment method ID is required for all payments');
    // A missing amount counts as 0 and is therefore refused.
    const value = readDecimal(amount) ?? 0;
    if (value <= 0) throw new HttpError(400, 'Payment amount must be greater than 0');
    return { payment_method_id: method, amount: value };
  });
  requireMatchingTotal(read, total);
  return read;
}

export function requireMatchingTotal(payments: readonly SalePayment[], total: number): void {
  if (!amountsMatch(sumOf(payments), total)) throw new HttpError(400, 'Payments total must match sale total');
}

/**
 * Gives 0 for no payments. The sum is not rounded: 0.1 and 0.2 give 0.30000000000000004, so
 * compare it with a tolerance or after rounding.
 */
export const sumOf = (payments: readonly { amount: number }[]) =>
  payments.reduce((sum, { amount }) => sum + amount, 0);

/** Refuses the first payment whose method is not the company's. */
export async function validatePaymentMethods(
  companyId: number,
  payments: readonly SalePayment[],
): Promise<void> {
  const keys = payments.map(payment => payment.payment_method_id);
  const where = { company_id: companyId, payment_method_id: keys };
  const methods = await PaymentMethod.findAll({ where, columns: ['payment_method_id'] });
  // Searches the keys of the request, not the rows found, so a method used twice is no error.
  const missing = keys.find(key => !methods.some(method => method.payment_method_id === key));
  if (missing) throw new HttpError(404, `Payment method not found: ${missing}`);
}

/** Stores the payments of a sale in their order. */
export async function insertPayments(saleId: number, payments: readonly SalePayment[]): Promise<void> {
  // `VALUES` without a row would be invalid SQL.
  if (payments.length === 0) return;
  const now = formatBusinessDateTime();
  // The values must keep the order of the columns in the statement below.
  const rows = payments.map(payment => [
    saleId,
    payment.session_id,
    payment.session_method_id,
    payment.register_id,
    payment.payment_method_id,
    payment.amount,
    payment.notes,
    now,
    now,
    now,
  ]);
  // One placeholder per column: two payments make 2 groups of 10, filled by 20 flattened values. A
  // new column changes this number too.
  const row = `(${Array(10).fill('?').join(', ')})`;
  await db.run(
    `INSERT INTO pos_sale_payments (sale_id, session_id, session_method_id, register_id, payment_method_id, amount,
       notes, received_at, created_at, updated_at) VALUES ${rows.map(() => row).join(', ')}`,
    rows.flat(),
  );
}
