import { db } from '../lib/database.ts';
import { atLeast, atMost } from '../lib/model/conditions.ts';
import { RegisterSession } from '../model/cash/registerSession.ts';
import { SalePayment } from '../model/cash/salePayment.ts';
import { Upgrade } from '../model/upgrade.ts';
import { businessDateTimeSql } from '../utils/businessTime.ts';

const name = 'payments of sales';
/** How many sales are looked at in one transaction. Another server that starts waits no longer than that. */
const PORTION = 10_000;

/**
 * Gives the sales of earlier versions what every sale has now. One that was paid when it was made may lack its payment,
 * and a payment the register session that took it. An end in the middle loses nothing: the next start goes on from there.
 */
export async function completePayments(): Promise<void> {
  if (!(await Upgrade.findOne({ where: { name } }))) {
    const [newest] = await db.select<{ sale_id: number | null }>(
      'SELECT MAX(sale_id) AS sale_id FROM pos_sales',
    );
    await Upgrade.createMany([{ name, last_open: newest?.sale_id ?? 0 }], { skipExisting: true });
  }
  while (await completeSome());
}

/** Whether an earlier start has ended before all were complete. */
export const arePaymentsLeft = async () =>
  Boolean(await Upgrade.findOne({ where: { name, last_open: atLeast(1) } }));

/** Completes the newest sales that are left, and tells whether there were any. */
const completeSome = () =>
  db.transaction(async () => {
    // Of two servers that start at once, one waits here and then goes on where the other has ended.
    const upgrade = await Upgrade.findOne({ where: { name }, lock: true });
    if (!upgrade?.last_open) return false;
    const sales = { from: Math.max(upgrade.last_open - PORTION, 0), to: upgrade.last_open };
    await db.run(addPayments(), sales);
    await nameSessions(sales);
    await db.run(NAME_PAYMENTS, sales);
    await upgrade.save({ last_open: sales.from });
    return true;
  });

const addPayments = () => {
  const moment = businessDateTimeSql('sale_date', db.dialect);
  return `INSERT INTO pos_sale_payments (sale_id, payment_method_id, amount, received_at, created_at, updated_at)
    SELECT sale_id, payment_method_id, total_amount, ${moment}, ${moment}, ${moment} FROM pos_sales AS sales
    WHERE sale_id > :from AND sale_id <= :to AND payment_status = 'PAID' AND payment_method_id IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM pos_sale_payments AS paid WHERE paid.sale_id = sales.sale_id)`;
};

/** The session that was open at the terminal when the sale was made; of two that meet in that second, the earlier one. */
async function nameSessions(sales: { from: number; to: number }) {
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

/** What a cash cycle holds of a sale names the payment that it came from, so that no other cycle counts it again. */
const NAME_PAYMENTS = `
  UPDATE pos_cash_fund_movements SET source_payment_id = (
    SELECT MIN(sale_payment_id) FROM pos_sale_payments AS payments
    WHERE payments.sale_id = source_sale_id
      AND payments.payment_method_id = pos_cash_fund_movements.payment_method_id)
  WHERE source_sale_id > :from AND source_sale_id <= :to AND source_payment_id IS NULL`;
