import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { type JsonRecord, readKey, readText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { limitToAccessibleTerminals } from '../terminals/terminalVisibility.ts';

interface Sums {
  method: number;
  sales: number;
  amount: number;
}

/** Amounts received by payment method, filtered by terminal, session and day, at terminals that the user may see. */
export async function getPaymentMethodBreakdown(filters: JsonRecord, user: RequestUser) {
  const { company_id } = user;
  const terminal = readKey(filters.terminal_id);
  const terminals = await limitToAccessibleTerminals(terminal ? [terminal] : [], user);
  const session = readKey(filters.session_id);
  const date = readText(filters.date) || undefined;
  const values = { company_id, terminals, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` };
  const saleConditionSql = `sales.company_id = :company_id AND sales.status <> 'CANCELLED'
    ${terminals.length > 0 ? 'AND sales.terminal_id IN (:terminals)' : ''}`;
  const received = [
    session && 'payments.session_id = :session',
    date && 'payments.received_at BETWEEN :from AND :to',
  ].filter(Boolean);
  const parts =
    received.length > 0
      ? [receivedSumsSql(received.join(' AND '), saleConditionSql)]
      : totalSumsSql(saleConditionSql);
  const sums = await Promise.all(parts.map(sql => db.select<Sums>(sql, values)));
  return withMethodNames(Map.groupBy(sums.flat(), ({ method }) => method));
}

/** Adds the names of the payment methods and sorts by them. Deleted methods are included without a name. */
async function withMethodNames(sums: Map<number, Sums[]>) {
  const methods = await PaymentMethod.findAll({
    where: { payment_method_id: [...sums.keys()] },
    columns: ['payment_method_id', 'name', 'type'],
    order: { name: 'asc' },
  });
  const gone = [...sums.keys()].filter(key => !methods.some(method => method.payment_method_id === key));
  const nameless = gone.map(payment_method_id => ({ payment_method_id, name: '', type: null }));
  return [...nameless, ...methods].map(({ payment_method_id, name, type }) => {
    const parts = sums.get(payment_method_id) ?? [];
    return {
      payment_method_id,
      payment_method_name: name,
      payment_method_type: type,
      total_sales: parts.reduce((total, { sales }) => total + sales, 0),
      total_received: roundMoney(parts.reduce((total, { amount }) => total + amount, 0)),
    };
  });
}

/** Sums for a session or a day. Reads its few payments first: in SQLite, CROSS JOIN fixes this order. */
const receivedSumsSql = (received: string, ofSales: string) => `
  SELECT payments.payment_method_id AS method, COUNT(DISTINCT payments.sale_id) AS sales,
    SUM(payments.amount) AS amount
  FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
  WHERE ${received} AND ${ofSales} GROUP BY method`;

/**
 * Sums for all sales in one pass. Counting distinct sales would take as long as adding up the amounts, so each payment
 * counts as a sale at first. The second statement subtracts repeated payments of a sale with the same method, which an
 * index finds quickly.
 */
const totalSumsSql = (ofSales: string) => [
  `SELECT payments.payment_method_id AS method, COUNT(*) AS sales, SUM(payments.amount) AS amount
   FROM pos_sales AS sales JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
   WHERE ${ofSales} GROUP BY method`,
  `SELECT method, -SUM(more) AS sales, 0 AS amount
   FROM (
     SELECT sale_id, payment_method_id AS method, COUNT(*) - 1 AS more FROM pos_sale_payments
     GROUP BY sale_id, payment_method_id HAVING COUNT(*) > 1
   ) AS repeated
   WHERE (SELECT 1 FROM pos_sales AS sales WHERE sales.sale_id = repeated.sale_id AND ${ofSales}) = 1
   GROUP BY method`,
];
