import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { SalePayment } from '../../model/cash/salePayment.ts';
import { onCreditSql } from './saleDebts.ts';

/** Payment that was received for a sale. If a register session took it, it refers to the register that counts it. */
export interface ReceivedPayment extends Omit<RecordOf<typeof SalePayment>, keyof ModelRecord> {
  /** Terminal whose register holds the payment; null if it was received without a register. */
  terminal_id: number | null;
  /** True if its register session is closed: the money was counted and must not change. */
  is_counted: boolean;
  /** True if a change of the sale must keep the payment: it was counted, or paid on a debt. */
  is_final: boolean;
  /** True if the cash cycle that counts it is closed. */
  is_cycle_over: boolean;
  /** Name and type of the payment method; null if an earlier version deleted the method. */
  name: string | null;
  type: string | null;
}

type Flag = 'is_counted' | 'is_final' | 'is_cycle_over';

/** Payments of the given sales, in the order in which they were stored. */
export async function findReceivedPayments(saleIds: readonly number[]): Promise<ReceivedPayment[]> {
  const rows = await db.select<Omit<ReceivedPayment, Flag> & Record<Flag, number>>(
    `SELECT payments.*, methods.name, methods.type, sessions.terminal_id,
       CASE WHEN sessions.status = 'CLOSED' THEN 1 ELSE 0 END AS is_counted,
       CASE WHEN sessions.status = 'CLOSED' OR (${onCreditSql}) THEN 1 ELSE 0 END AS is_final,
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
