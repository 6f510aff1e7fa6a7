import { db } from '../lib/database.ts';
import { assignCountingCycle } from '../services/cash/cyclePayments.ts';
import type { KeyRange } from './migrateInBatches.ts';

/**
 * Assigns payments to the cash cycles that have counted them. Earlier versions stored only the amount of a sale that a
 * cycle holds for each payment method, in movements that refer to no payment.
 */
export async function assignPaymentsToCycles(sales: KeyRange): Promise<void> {
  const sums = await db.select<BookedSum>(BOOKED_SUMS, sales);
  if (sums.length === 0) return;
  const payments = await db.select<Payment>(UNASSIGNED_PAYMENTS, sales);
  const alike = Map.groupBy(payments, saleAndMethod);
  for (const sum of sums) takePayments(sum, alike.get(saleAndMethod(sum)) ?? []);
  for (const [cycle_id, counted] of Map.groupBy(payments, payment => payment.cycle_id)) {
    if (cycle_id) await assignCountingCycle({ cycle_id }, counted);
  }
  await db.run(NAME_PAYMENTS, sales);
}

/** Amount of a sale that a cash cycle holds for one payment method. */
interface BookedSum {
  sale_id: number;
  payment_method_id: number;
  cycle_id: number;
  amount: number;
}

const BOOKED_SUMS = `
  SELECT source_sale_id AS sale_id, payment_method_id, operational_cycle_id AS cycle_id,
    SUM(CASE movement_type WHEN 'IN' THEN amount ELSE -amount END) AS amount
  FROM pos_cash_fund_movements
  WHERE source_sale_id > :from AND source_sale_id <= :to AND source_payment_id IS NULL
  GROUP BY source_sale_id, payment_method_id, operational_cycle_id ORDER BY operational_cycle_id DESC`;

interface Payment {
  sale_payment_id: number;
  sale_id: number;
  payment_method_id: number;
  amount: number;
  cycle_id?: number;
}

const UNASSIGNED_PAYMENTS = `
  SELECT sale_payment_id, sale_id, payment_method_id, amount FROM pos_sale_payments
  WHERE sale_id > :from AND sale_id <= :to AND counting_cycle_id IS NULL ORDER BY sale_payment_id DESC`;

const saleAndMethod = (record: BookedSum | Payment) => `${record.sale_id} ${record.payment_method_id}`;

/**
 * Assigns as many payments as add up to the sum. Both are sorted newest first, because the oldest payments of a debt
 * may precede the first cycle.
 */
function takePayments({ cycle_id, amount }: BookedSum, payments: readonly Payment[]) {
  let left = amount;
  for (const payment of payments) {
    // The sum consists of rounded parts, so half a payment is the tolerance.
    if (payment.cycle_id || left <= payment.amount / 2) continue;
    payment.cycle_id = cycle_id;
    left -= payment.amount;
  }
}

/**
 * Sets the payment of each movement. A movement with a payment of its cycle is booked again when a change of the sale
 * replaces that payment.
 */
const NAME_PAYMENTS = `
  UPDATE pos_cash_fund_movements SET source_payment_id = (
    SELECT sale_payment_id FROM pos_sale_payments AS payments
    WHERE payments.sale_id = source_sale_id
      AND payments.payment_method_id = pos_cash_fund_movements.payment_method_id
      AND COALESCE(counting_cycle_id, pos_cash_fund_movements.operational_cycle_id)
        = pos_cash_fund_movements.operational_cycle_id
    ORDER BY counting_cycle_id DESC, sale_payment_id LIMIT 1)
  WHERE source_sale_id > :from AND source_sale_id <= :to AND source_payment_id IS NULL`;
