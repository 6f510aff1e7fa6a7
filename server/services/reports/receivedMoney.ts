import { db } from '../../lib/database.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { roundMoney } from '../../utils/amounts.ts';
import { LINE_PROFIT, parametersOf, type Report, receivedSql } from './reportSales.ts';

/** Money of a period by what took it in. */
export interface Received {
  payment_method_id: number | null;
  session_id: number | null;
  cashier_id: number | null;
  amount: number;
  profit: number;
}

type Taker = 'payment_method_id' | 'cashier_id';

/** What a sale of the period earned, in the share that a payment has of all that the period received for it. */
const PROFIT_SHARE = `CASE received.is_sold WHEN 0 THEN 0 ELSE 1.0 * received.amount
  * (SELECT SUM(${LINE_PROFIT}) FROM pos_sale_items AS items WHERE items.sale_id = received.sale_id)
  / COALESCE(NULLIF((SELECT SUM(paid.amount) FROM pos_sale_payments AS paid
      WHERE paid.sale_id = received.sale_id AND paid.received_at BETWEEN :from AND :to), 0), received.amount) END`;

export const findReceived = (report: Report): Promise<Received[]> =>
  db.select(
    `SELECT payment_method_id, session_id, cashier_id, SUM(amount) AS amount,
       COALESCE(SUM(${PROFIT_SHARE}), 0) AS profit
     FROM (${receivedSql(report)}) AS received GROUP BY payment_method_id, session_id, cashier_id`,
    parametersOf(report),
  );

/** How many sales each method or cashier took money for. */
async function countSales(report: Report, by: Taker) {
  const rows = await db.select<{ taker: number | null; sales: number }>(
    `SELECT ${by} AS taker, COUNT(DISTINCT sale_id) AS sales FROM (${receivedSql(report)}) AS received GROUP BY ${by}`,
    parametersOf(report),
  );
  return new Map(rows.map(({ taker, sales }) => [taker, sales]));
}

/** The money of each method or cashier, with the number of its sales. */
export async function addUpReceived(report: Report, received: readonly Received[], by: Taker) {
  const counts = await countSales(report, by);
  const sum = (group: readonly Received[], name: 'amount' | 'profit') =>
    roundMoney(group.reduce((total, row) => total + row[name], 0));
  return [...Map.groupBy(received, row => row[by])].map(([key, group]) => ({
    key,
    sales: counts.get(key) ?? 0,
    amount: sum(group, 'amount'),
    profit: sum(group, 'profit'),
  }));
}

/** What each payment method took in, the most first. A method that was deleted keeps its money. */
export async function getSalesByPaymentMethod(report: Report, received: readonly Received[]) {
  const rows = await addUpReceived(report, received, 'payment_method_id');
  const methods = await PaymentMethod.findAll({
    where: { payment_method_id: rows.flatMap(({ key }) => key ?? []) },
    columns: ['payment_method_id', 'name', 'type'],
  });
  const named = rows.map(({ key, sales, amount, profit }) => {
    const method = methods.find(each => each.payment_method_id === key);
    return {
      payment_method_id: key,
      payment_method_name: method?.name ?? `Metodo ${key}`,
      payment_method_type: method?.type ?? 'UNKNOWN',
      total_sales: sales,
      total_received: amount,
      total_profit: profit,
    };
  });
  return named.toSorted(
    (a, b) =>
      b.total_received - a.total_received || a.payment_method_name.localeCompare(b.payment_method_name),
  );
}
