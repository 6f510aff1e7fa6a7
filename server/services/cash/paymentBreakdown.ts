import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { type JsonRecord, readKey, readText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { limitTerminals } from '../terminals/terminalVisibility.ts';

interface Sums {
  method: number;
  sales: number;
  amount: number;
}

/** How much each payment method took in, at a terminal, in a session or on a day, as far as the user may see it. */
export async function getPaymentMethodBreakdown(filters: JsonRecord, user: RequestUser) {
  const { company_id } = user;
  const terminal = readKey(filters.terminal_id);
  const terminals = await limitTerminals(terminal ? [terminal] : [], user);
  const session = readKey(filters.session_id);
  const date = readText(filters.date) || undefined;
  const values = { company_id, terminals, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` };
  const ofSales = `sales.company_id = :company_id AND sales.status <> 'CANCELLED'
    ${terminals.length > 0 ? 'AND sales.terminal_id IN (:terminals)' : ''}`;
  const received = [
    session && 'payments.session_id = :session',
    date && 'payments.received_at BETWEEN :from AND :to',
  ].filter(Boolean);
  const parts = received.length > 0 ? [sumsOf(received.join(' AND '), ofSales)] : allSums(ofSales);
  const sums = await Promise.all(parts.map(sql => db.select<Sums>(sql, values)));
  return nameMethods(Map.groupBy(sums.flat(), ({ method }) => method));
}

/** By their names. A method that was deleted keeps its money. */
async function nameMethods(sums: Map<number, Sums[]>) {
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

/** The money of a session or a day: its few payments come first, and then their sales. "CROSS" tells SQLite so. */
const sumsOf = (received: string, ofSales: string) => `
  SELECT payments.payment_method_id AS method, COUNT(DISTINCT payments.sale_id) AS sales,
    SUM(payments.amount) AS amount
  FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
  WHERE ${received} AND ${ofSales} GROUP BY method`;

/**
 * The sums of all money, in one walk through the sales. To tell a million sales apart takes as long as to add them up, so
 * every payment counts as a sale at first; the few sales that were paid twice with the same method are found at once in
 * an index, and taken off again.
 */
const allSums = (ofSales: string) => [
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
