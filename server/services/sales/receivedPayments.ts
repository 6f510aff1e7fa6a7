import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { SalePayment } from '../../model/cash/salePayment.ts';
import { ON_CREDIT } from './saleDebts.ts';

/** Money that came in for a sale. It names the register that took it, and counts it, if there was one. */
export interface ReceivedPayment extends Omit<RecordOf<typeof SalePayment>, keyof ModelRecord> {
  /** Whether that session is over, so that nothing may change the money any more. */
  is_counted: boolean;
  /** Money that a change of its sale leaves as it is: counted already, or paid on account of a debt. */
  is_final: boolean;
  /** Whether the cash cycle that counts it has ended. */
  is_cycle_over: boolean;
  /** Of its method. They are gone when an earlier version has deleted it. */
  name: string | null;
  type: string | null;
}

type Flag = 'is_counted' | 'is_final' | 'is_cycle_over';

/** The payments of sales, in the order in which they are stored. */
export async function findReceived(saleIds: readonly number[]): Promise<ReceivedPayment[]> {
  const rows = await db.select<Omit<ReceivedPayment, Flag> & Record<Flag, number>>(
    `SELECT payments.*, methods.name, methods.type,
       CASE WHEN sessions.status = 'CLOSED' THEN 1 ELSE 0 END AS is_counted,
       CASE WHEN sessions.status = 'CLOSED' OR (${ON_CREDIT}) THEN 1 ELSE 0 END AS is_final,
       CASE WHEN cycles.status = 'CLOSED' THEN 1 ELSE 0 END AS is_cycle_over
     FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
     LEFT JOIN payment_methods AS methods ON methods.payment_method_id = payments.payment_method_id
     LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = payments.session_id
     LEFT JOIN pos_cash_operational_cycles AS cycles ON cycles.cycle_id = payments.counting_cycle_id
     WHERE payments.sale_id IN (:saleIds) ORDER BY payments.sale_payment_id`,
    { saleIds },
  );
  return rows.map(row => ({
    ...row,
    is_counted: row.is_counted === 1,
    is_final: row.is_final === 1,
    is_cycle_over: row.is_cycle_over === 1,
  }));
}
