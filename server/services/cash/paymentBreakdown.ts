import { db } from '../../lib/database.ts';
import { readKey, readText } from '../../utils/input.ts';

interface BreakdownFilters {
  terminal_id?: unknown;
  session_id?: unknown;
  date?: unknown;
}

interface BreakdownRow {
  payment_method_id: number;
  payment_method_name: string;
  payment_method_type: string | null;
  total_sales: number;
  total_received: number;
}

/** How much each payment method took in, at a terminal, in a session or on a day. */
export function getPaymentMethodBreakdown(
  companyId: number,
  filters: BreakdownFilters,
): Promise<BreakdownRow[]> {
  const terminal = readKey(filters.terminal_id);
  const session = readKey(filters.session_id);
  const date = readText(filters.date) || undefined;
  const ofSales = `sales.company_id = :companyId ${terminal ? 'AND sales.terminal_id = :terminal' : ''}`;
  const sums = session || date ? sumsOf(receivedIn(session, date), ofSales) : allSums(ofSales);
  return db.select(
    `SELECT sums.method AS payment_method_id, COALESCE(methods.name, '') AS payment_method_name,
       methods.type AS payment_method_type, sums.sales AS total_sales, ROUND(sums.amount, 2) AS total_received
     FROM (${sums}) AS sums LEFT JOIN payment_methods AS methods ON methods.payment_method_id = sums.method
     WHERE sums.method IS NOT NULL ORDER BY ${db.sql.sortText('payment_method_name')}`,
    { companyId, terminal, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` },
  );
}

const sumsOf = (received: readonly string[], ofSales: string) => `
  SELECT method, COUNT(DISTINCT sale_id) AS sales, SUM(amount) AS amount
  FROM (${received.map(sql => `${sql} AND ${ofSales}`).join(' UNION ALL ')}) AS received GROUP BY method`;

/**
 * The sums of all money, in one walk through the sales. To tell a million sales apart takes as long as to add them up;
 * the few that were paid twice with the same method are found at once in the index of payments.
 */
const allSums = (ofSales: string) => `
  SELECT paid.method, paid.payments - COALESCE(again.payments, 0) AS sales, paid.amount
  FROM (
    SELECT COALESCE(payments.payment_method_id, sales.payment_method_id) AS method, COUNT(*) AS payments,
      SUM(COALESCE(payments.amount, sales.total_amount)) AS amount
    FROM pos_sales AS sales LEFT JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
    WHERE ${ofSales} AND sales.status <> 'CANCELLED' AND (payments.sale_id IS NOT NULL OR (${IS_EARLY}))
    GROUP BY COALESCE(payments.payment_method_id, sales.payment_method_id)
  ) AS paid
  LEFT JOIN (
    SELECT repeated.method, SUM(repeated.more) AS payments
    FROM (
      SELECT sale_id, payment_method_id AS method, COUNT(*) - 1 AS more FROM pos_sale_payments
      GROUP BY sale_id, payment_method_id HAVING COUNT(*) > 1
    ) AS repeated
    WHERE (SELECT 1 FROM pos_sales AS sales
      WHERE sales.sale_id = repeated.sale_id AND sales.status <> 'CANCELLED' AND ${ofSales}) = 1
    GROUP BY repeated.method
  ) AS again ON again.method = paid.method`;

/** Early sales have no payments of their own: they were paid whole. */
const IS_EARLY = "sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'";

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
