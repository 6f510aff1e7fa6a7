import { db } from '../../lib/database.ts';
import { SalePayment } from '../../model/cash/salePayment.ts';
import { batchesOf } from '../../utils/batchesOf.ts';
import type { CyclePayment, FundSplit } from './fundSplit.ts';
import type { Cycle } from './operationalCycleReading.ts';

/**
 * Sales that may belong to a cycle: those paid at a register of its terminal since it began, and those with movements
 * in it.
 */
const cycleSalesSql = `
  SELECT payments.sale_id FROM pos_register_sessions AS sessions
  JOIN pos_sale_payments AS payments ON payments.session_id = sessions.session_id
  WHERE sessions.terminal_id = :terminal_id AND sessions.session_id >= :first_session_id
  UNION
  SELECT source_sale_id FROM pos_cash_fund_movements
  WHERE company_id = :company_id AND operational_cycle_id = :cycle_id`;

const saleCostSql = `SELECT SUM(cost_price * quantity * COALESCE(NULLIF(presentation_equivalence_units, 0), 1))
  FROM pos_sale_items AS items WHERE items.sale_id = sales.sale_id`;

/**
 * Cycle in which a payment is counted, or null. A server of an earlier version, which may run in parallel, stores it
 * only in the movements.
 */
const countingCycleSql = `COALESCE(payments.counting_cycle_id, (
  SELECT MAX(booked.operational_cycle_id) FROM pos_cash_fund_movements AS booked
  WHERE booked.source_sale_id = payments.sale_id AND booked.source_payment_id = payments.sale_payment_id))`;

/**
 * Payments counted in a cycle. An open cycle also counts payments at its registers that no cycle counts yet. Sessions
 * are compared by key instead of time, because the system clock may be wrong or change.
 */
export function findCyclePayments(cycle: Cycle, saleIds?: readonly number[]): Promise<CyclePayment[]> {
  const { company_id, terminal_id, cycle_id, first_session_id, status } = cycle;
  const wanted = saleIds ? 'SELECT sale_id FROM pos_sales WHERE sale_id IN (:saleIds)' : cycleSalesSql;
  return db.select(
    `SELECT sales.sale_id, sales.total_amount, COALESCE((${saleCostSql}), 0) AS cost, payments.sale_payment_id,
       payments.payment_method_id, payments.amount, companies.currency
     FROM (${wanted}) AS wanted
     JOIN pos_sales AS sales ON sales.sale_id = wanted.sale_id
     JOIN companies ON companies.company_id = sales.company_id
     JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
     LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = payments.session_id
     WHERE sales.status <> 'CANCELLED' AND :cycle_id = COALESCE(${countingCycleSql},
       CASE WHEN sessions.terminal_id = :terminal_id AND sessions.session_id >= :first_session_id THEN :taking END)
     ORDER BY sales.sale_id, payments.sale_payment_id`,
    {
      company_id,
      terminal_id,
      cycle_id,
      first_session_id,
      taking: status === 'OPEN' ? cycle_id : null,
      saleIds,
    },
  );
}

/** Stores the cycle in payments of a sale that a server of an earlier version has booked. */
export const backfillCountingCycles = (saleId: number) =>
  db.run(
    `UPDATE pos_sale_payments AS payments SET counting_cycle_id = ${countingCycleSql}
     WHERE sale_id = ? AND counting_cycle_id IS NULL`,
    [saleId],
  );

/** Stores in the payments that this cycle counts them. */
export async function assignCountingCycle(
  { cycle_id }: Pick<Cycle, 'cycle_id'>,
  receipts: readonly Pick<CyclePayment, 'sale_payment_id'>[],
) {
  for (const sale_payment_id of batchesOf(receipts.map(receipt => receipt.sale_payment_id))) {
    await SalePayment.update({ counting_cycle_id: cycle_id }, { sale_payment_id });
  }
}

const fundBalanceSql = (fund: keyof FundSplit) =>
  `SUM(CASE WHEN funds.code <> '${fund}' THEN 0 WHEN movement_type = 'IN' THEN movements.amount
    ELSE -movements.amount END) AS ${fund}`;

/** Amounts of a sale that a cycle holds in both funds. */
export interface BookedSplit extends FundSplit {
  sale_id: number;
  /** Key of the newest movement. */
  newest_movement: number;
  /** Number of movements whose payments were since replaced. */
  replaced: number;
}

export function findBookedSplits({ company_id, cycle_id }: Cycle, saleIds?: readonly number[]) {
  return db.select<BookedSplit>(
    `SELECT source_sale_id AS sale_id, ${fundBalanceSql('inventory')}, ${fundBalanceSql('profit')},
       MAX(movement_id) AS newest_movement, COUNT(source_payment_id) - COUNT(payments.sale_payment_id) AS replaced
     FROM pos_cash_fund_movements AS movements JOIN pos_cash_funds AS funds ON funds.fund_id = movements.fund_id
     LEFT JOIN pos_sale_payments AS payments ON payments.sale_payment_id = source_payment_id
     WHERE movements.company_id = :company_id AND movements.operational_cycle_id = :cycle_id
       AND source_sale_id ${saleIds ? 'IN (:saleIds)' : 'IS NOT NULL'}
     GROUP BY source_sale_id`,
    { company_id, cycle_id, saleIds },
  );
}
