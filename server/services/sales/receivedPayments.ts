import { db } from '../../lib/database.ts';

/** Money that came in for a sale. That of an early sale has no row of its own: it was paid whole when it was made. */
export interface ReceivedPayment {
  sale_payment_id: number | null;
  sale_id: number;
  payment_method_id: number;
  amount: number;
  notes: string | null;
  received_at: string;
  created_at: string;
  updated_at: string | null;
  /** The register that took it; none where it came in without one. */
  session_id: number | null;
  session_method_id: number | null;
  register_id: number | null;
  /** The session that counts it, which may know it by the time of the sale alone. */
  counting_session_id: number | null;
  /** Whether that session is over, so that nothing may change the money any more. */
  is_counted: boolean;
  /** Money that a change of its sale leaves as it is: counted already, or paid on account of a debt. */
  is_final: boolean;
  /** Of its method. They are gone when an earlier version has deleted it. */
  name: string | null;
  type: string | null;
}

/** Of two sessions that meet in one second, the earlier one counts the sale. */
const SESSION_AT_SALE = `SELECT MIN(shifts.session_id) FROM pos_register_sessions AS shifts
  WHERE shifts.terminal_id = sales.terminal_id AND shifts.opened_at <= sales.sale_date
    AND (shifts.closed_at IS NULL OR shifts.closed_at >= sales.sale_date)`;

const IS_ON_CREDIT = "sales.payment_status = 'PENDING' AND sales.status <> 'CANCELLED'";

type Flag = 'is_counted' | 'is_final';

/** The payments of sales, in the order in which they came. */
export async function findReceived(saleIds: readonly number[]): Promise<ReceivedPayment[]> {
  const rows = await db.select<Omit<ReceivedPayment, Flag> & Record<Flag, number>>(
    `SELECT payments.sale_payment_id, sales.sale_id, methods.name, methods.type, payments.notes,
       COALESCE(payments.payment_method_id, sales.payment_method_id) AS payment_method_id,
       COALESCE(payments.amount, sales.total_amount) AS amount,
       COALESCE(payments.received_at, sales.sale_date) AS received_at,
       COALESCE(payments.created_at, sales.sale_date) AS created_at, payments.updated_at,
       payments.session_id, payments.session_method_id, payments.register_id,
       sessions.session_id AS counting_session_id,
       CASE WHEN sessions.status = 'CLOSED' THEN 1 ELSE 0 END AS is_counted,
       CASE WHEN sessions.status = 'CLOSED' OR (${IS_ON_CREDIT}) THEN 1 ELSE 0 END AS is_final
     FROM pos_sales AS sales
     LEFT JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
     LEFT JOIN payment_methods AS methods
       ON methods.payment_method_id = COALESCE(payments.payment_method_id, sales.payment_method_id)
     LEFT JOIN pos_register_sessions AS sessions
       ON sessions.session_id = COALESCE(payments.session_id, (${SESSION_AT_SALE}))
     WHERE sales.sale_id IN (:saleIds)
       AND (payments.sale_payment_id IS NOT NULL
         OR (sales.payment_status = 'PAID' AND sales.payment_method_id IS NOT NULL))
     ORDER BY payments.sale_payment_id`,
    { saleIds },
  );
  return rows.map(row => ({ ...row, is_counted: row.is_counted === 1, is_final: row.is_final === 1 }));
}
