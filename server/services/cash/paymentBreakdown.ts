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
  const onDay = (time: string) => (date ? `AND ${time} BETWEEN :from AND :to` : '');
  const inSession = session ? 'AND COALESCE(payments.session_id, sales.register_session_id) = :session' : '';
  const inSaleSession = session ? 'AND sales.register_session_id = :session' : '';
  return db.select(
    `SELECT received.method AS payment_method_id, COALESCE(methods.name, '') AS payment_method_name,
       methods.type AS payment_method_type, COUNT(DISTINCT received.sale_id) AS total_sales,
       ROUND(SUM(received.amount), 2) AS total_received
     FROM (
       SELECT payments.payment_method_id AS method, payments.amount, payments.sale_id
       FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
       WHERE sales.company_id = :companyId AND sales.status <> 'CANCELLED'
         ${atTerminal} ${inSession} ${onDay('payments.received_at')}
       UNION ALL
       SELECT sales.payment_method_id, sales.total_amount, sales.sale_id FROM pos_sales AS sales
       WHERE sales.company_id = :companyId AND sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'
         ${atTerminal} ${inSaleSession} ${onDay('sales.sale_date')}
         AND NOT EXISTS (SELECT 1 FROM pos_sale_payments AS paid WHERE paid.sale_id = sales.sale_id)
     ) AS received
     LEFT JOIN payment_methods AS methods ON methods.payment_method_id = received.method
     WHERE received.method IS NOT NULL
     GROUP BY received.method, methods.name, methods.type ORDER BY ${db.sql.sortText('payment_method_name')}`,
    { companyId, terminal, session, from: `${date} 00:00:00`, to: `${date} 23:59:59` },
  );
}
