import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { readKey, readText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { limitTerminals } from '../sales/terminalVisibility.ts';

interface BreakdownFilters {
  terminal_id?: unknown;
  session_id?: unknown;
  date?: unknown;
}

interface Sums {
  method: number;
  sales: number;
  amount: number;
}

/** How much each payment method took in, at a terminal, in a session or on a day, as far as the user may see it. */
export async function getPaymentMethodBreakdown(filters: BreakdownFilters, user: RequestUser) {
  const { company_id } = user;
  const terminal = readKey(filters.terminal_id);
  const terminals = await limitTerminals(terminal ? [terminal] : [], user);
  const session = readKey(filters.session_id);
  const date = readText(filters.date) || undefined;
  const values = { company_id, terminals, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` };
  const ofSales = `sales.company_id = :company_id ${terminals.length > 0 ? 'AND sales.terminal_id IN (:terminals)' : ''}`;
  const parts = session || date ? [sumsOf(receivedIn(session, date), ofSales)] : allSums(ofSales);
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

const sumsOf = (received: readonly string[], ofSales: string) => `
  SELECT method, COUNT(DISTINCT sale_id) AS sales, SUM(amount) AS amount
  FROM (${received.map(sql => `${sql} AND ${ofSales}`).join(' UNION ALL ')}) AS received
  GROUP BY method HAVING method IS NOT NULL`;

/**
 * The sums of all money, in one walk through the sales. To tell a million sales apart takes as long as to add them up, so
 * every payment counts as a sale at first; the few sales that were paid twice with the same method are found at once in
 * an index, and taken off again.
 */
const allSums = (ofSales: string) => [
  `SELECT COALESCE(payments.payment_method_id, ${ofEarlySale('payment_method_id')}) AS method, COUNT(*) AS sales,
     SUM(COALESCE(payments.amount, ${ofEarlySale('total_amount')})) AS amount
   FROM pos_sales AS sales LEFT JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
   WHERE ${ofSales} AND sales.status <> 'CANCELLED' AND (payments.sale_id IS NOT NULL OR (${IS_EARLY}))
   GROUP BY method HAVING method IS NOT NULL`,
  `SELECT method, -SUM(more) AS sales, 0 AS amount
   FROM (
     SELECT sale_id, payment_method_id AS method, COUNT(*) - 1 AS more FROM pos_sale_payments
     GROUP BY sale_id, payment_method_id HAVING COUNT(*) > 1
   ) AS repeated
   WHERE (SELECT 1 FROM pos_sales AS sales
     WHERE sales.sale_id = repeated.sale_id AND sales.status <> 'CANCELLED' AND ${ofSales}) = 1
   GROUP BY method`,
];

/** Early sales have no payments of their own: they were paid whole. */
const IS_EARLY = "sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'";

/** Looked up for such a sale alone, so that the walk through all others never leaves the index. */
const ofEarlySale = (column: string) =>
  `(SELECT early.${column} FROM pos_sales AS early WHERE early.sale_id = sales.sale_id)`;

/** A payment that names no session belongs to that of its sale. */
const PAYMENTS_OF_SESSION = `
  SELECT sale_payment_id FROM pos_sale_payments WHERE session_id = :session
  UNION ALL
  SELECT own.sale_payment_id FROM pos_sales AS others JOIN pos_sale_payments AS own ON own.sale_id = others.sale_id
  WHERE others.register_session_id = :session AND own.session_id IS NULL`;

const PAYMENTS_OF_DAY =
  'SELECT sale_payment_id FROM pos_sale_payments WHERE received_at BETWEEN :from AND :to';

/** The money of a session or a day: its few payments come first, and then their sales. "CROSS" tells SQLite so. */
const receivedIn = (session: number | undefined, date: string | undefined) => [
  `SELECT payments.payment_method_id AS method, payments.amount, payments.sale_id
   FROM (${session ? PAYMENTS_OF_SESSION : PAYMENTS_OF_DAY}) AS wanted
   CROSS JOIN pos_sale_payments AS payments ON payments.sale_payment_id = wanted.sale_payment_id
   CROSS JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
   WHERE sales.status <> 'CANCELLED' ${date ? 'AND payments.received_at BETWEEN :from AND :to' : ''}`,
  `SELECT sales.payment_method_id, sales.total_amount, sales.sale_id FROM pos_sales AS sales
   WHERE ${IS_EARLY} ${session ? 'AND sales.register_session_id = :session' : ''}
     ${date ? 'AND sales.sale_date BETWEEN :from AND :to' : ''}
     AND (SELECT 1 FROM pos_sale_payments AS paid WHERE paid.sale_id = sales.sale_id LIMIT 1) IS NULL`,
];
