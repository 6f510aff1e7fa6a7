import { db } from '../lib/database.ts';
import { atLeast, atMost } from '../lib/model/conditions.ts';
import { RegisterSession } from '../model/cash/registerSession.ts';
import { SalePayment } from '../model/cash/salePayment.ts';
import { PosSale } from '../model/sales/posSale.ts';
import { businessDateTimeSql } from '../utils/businessTime.ts';
import { assignPaymentsToCycles } from './assignPaymentsToCycles.ts';
import { type KeyRange, migrateInBatches } from './migrateInBatches.ts';

/**
 * Adds missing payments to sales of earlier versions, and assigns payments to their register sessions and cash cycles.
 */
export const migratePayments = () =>
  migrateInBatches({
    name: 'payments of sales',
    model: PosSale,
    size: 10_000,
    migrate: async sales => {
      await db.run(addPaymentsSql(), sales);
      await assignSessions(sales);
      await assignPaymentsToCycles(sales);
    },
  });

const addPaymentsSql = () => {
  const moment = businessDateTimeSql('sale_date', db.dialect);
  return `INSERT INTO pos_sale_payments (sale_id, payment_method_id, amount, received_at, created_at, updated_at)
    SELECT sale_id, payment_method_id, total_amount, ${moment}, ${moment}, ${moment} FROM pos_sales AS sales
    WHERE sale_id > :from AND sale_id <= :to AND payment_status = 'PAID' AND payment_method_id IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM pos_sale_payments AS paid WHERE paid.sale_id = sales.sale_id)`;
};

/**
 * Assigns payments to the session that was open at the terminal when the sale was made. If one session ended and
 * another began in that second, the earlier one is used.
 */
async function assignSessions(sales: KeyRange) {
  const payments = await db.select<{ sale_payment_id: number; terminal_id: number; sale_date: string }>(
    `SELECT payments.sale_payment_id, sales.terminal_id, sales.sale_date
     FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
     WHERE payments.sale_id > :from AND payments.sale_id <= :to AND payments.session_id IS NULL`,
    sales,
  );
  if (payments.length === 0) return;
  const dates = payments.map(({ sale_date }) => sale_date).sort();
  const sessions = await RegisterSession.findAll({
    where: {
      opened_at: atMost(dates.at(-1)),
      or: [{ closed_at: null }, { closed_at: atLeast(dates[0]) }],
    },
    columns: ['session_id', 'terminal_id', 'opened_at', 'closed_at'],
    order: { session_id: 'asc' },
  });
  const received = Map.groupBy(payments, ({ terminal_id, sale_date }) =>
    sessions.find(
      session =>
        session.terminal_id === terminal_id &&
        session.opened_at <= sale_date &&
        (session.closed_at ?? sale_date) >= sale_date,
    ),
  );
  for (const [session, own] of received) {
    if (!session) continue;
    const sale_payment_id = own.map(payment => payment.sale_payment_id);
    await SalePayment.update({ session_id: session.session_id }, { sale_payment_id });
  }
}
