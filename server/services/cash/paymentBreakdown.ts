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
  const atTerminal = terminal ? 'AND sales.terminal_id = :terminal' : '';
  const received = session || date ? receivedIn(session, date) : RECEIVED_EVER;
  return db.select(
    `SELECT received.method AS payment_method_id, COALESCE(methods.name, '') AS payment_method_name,
       methods.type AS payment_method_type, COUNT(DISTINCT received.sale_id) AS total_sales,
       ROUND(SUM(received.amount), 2) AS total_received
     FROM (${received.map(sql => `${sql} AND sales.company_id = :companyId ${atTerminal}`).join(' UNION ALL ')}) AS received
     LEFT JOIN payment_methods AS methods ON methods.payment_method_id = received.method
     WHERE received.method IS NOT NULL
     GROUP BY received.method, methods.name, methods.type ORDER BY ${db.sql.sortText('payment_method_name')}`,
    { companyId, terminal, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` },
  );
}

/** Early sales have no payments of their own: they were paid whole. */
const IS_EARLY = "sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'";

/** All money, in one walk through the sales. */
const RECEIVED_EVER = [
  `SELECT COALESCE(payments.payment_method_id, sales.payment_method_id) AS method,
     COALESCE(payments.amount, sales.total_amount) AS amount, sales.sale_id
   FROM pos_sales AS sales LEFT JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
   WHERE sales.status <> 'CANCELLED' AND (payments.sale_id IS NOT NULL OR (${IS_EARLY}))`,
];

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
