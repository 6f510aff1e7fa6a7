import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { lineProfitSql, type ReportFilter, receivedPaymentsSql, reportParameters } from './reportSql.ts';

/**
 * SQL for the profit that a payment contributes: the profit of its sale, multiplied by the payment's share of all that
 * the report received for that sale. The session is compared too, because its payments lie outside its days if a clock
 * was changed.
 */
const profitShareSql = ({
  sessionId,
}: ReportFilter) => `CASE received.is_sold WHEN 0 THEN 0 ELSE 1.0 * received.amount
  * (SELECT SUM(${lineProfitSql}) FROM pos_sale_items AS items WHERE items.sale_id = received.sale_id)
  / NULLIF((SELECT SUM(paid.amount) FROM pos_sale_payments AS paid WHERE paid.sale_id = received.sale_id
      AND (paid.received_at BETWEEN :from AND :to${sessionId ? ' OR paid.session_id = :sessionId' : ''})), 0) END`;

/** Payments received by payment method, the highest total first. Deleted methods are included. */
export async function getSalesByPaymentMethod(report: ReportFilter) {
  const rows = await db.select<
    { payment_method_id: number | null } & Record<'name' | 'type', string | null> &
      Record<'sales' | 'amount' | 'profit', number>
  >(
    `SELECT sums.*, methods.name, methods.type FROM (
       SELECT payment_method_id, COUNT(DISTINCT sale_id) AS sales, SUM(amount) AS amount,
         COALESCE(SUM(${profitShareSql(report)}), 0) AS profit
       FROM (${receivedPaymentsSql(report)}) AS received GROUP BY payment_method_id
     ) AS sums LEFT JOIN payment_methods AS methods ON methods.payment_method_id = sums.payment_method_id`,
    reportParameters(report),
  );
  const named = rows.map(({ payment_method_id, name, type, sales, amount, profit }) => ({
    payment_method_id,
    payment_method_name: name ?? `Metodo ${payment_method_id}`,
    payment_method_type: type ?? 'UNKNOWN',
    total_sales: sales,
    total_received: roundMoney(amount),
    total_profit: roundMoney(profit),
  }));
  return named.toSorted(
    (a, b) =>
      b.total_received - a.total_received || a.payment_method_name.localeCompare(b.payment_method_name),
  );
}
