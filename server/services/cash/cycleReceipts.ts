import { db } from '../../lib/database.ts';
import { SalePayment } from '../../model/cash/salePayment.ts';
import type { Cycle } from './operationalCycleReading.ts';
import type { Receipt, Split } from './saleSplit.ts';

/** Since a cycle began: the sales for which a register of its terminal took money, and those of which it holds some. */
const SALES_OF_CYCLE = `
  SELECT payments.sale_id FROM pos_register_sessions AS sessions
  JOIN pos_sale_payments AS payments ON payments.session_id = sessions.session_id
  WHERE sessions.terminal_id = :terminal_id AND sessions.session_id >= :first_session_id
  UNION
  SELECT source_sale_id FROM pos_cash_fund_movements
  WHERE company_id = :company_id AND operational_cycle_id = :cycle_id`;

const COST = `SELECT SUM(cost_price * quantity * COALESCE(NULLIF(presentation_equivalence_units, 0), 1))
  FROM pos_sale_items AS items WHERE items.sale_id = sales.sale_id`;

/**
 * The cycle that counts a payment, if one does yet. A server of an earlier version, which may work beside this one, stores
 * it in the movements alone.
 */
const COUNTED_BY = `COALESCE(payments.counting_cycle_id, (
  SELECT MAX(booked.operational_cycle_id) FROM pos_cash_fund_movements AS booked
  WHERE booked.source_sale_id = payments.sale_id AND booked.source_payment_id = payments.sale_payment_id))`;

/**
 * The money that counts in a cycle. While it is open, that is whatever its registers took and no cycle counts yet. No
 * clock decides, because it may be wrong when a register is opened, and be set while that is open.
 */
export function findReceipts(cycle: Cycle, saleIds?: readonly number[]): Promise<Receipt[]> {
  const { company_id, terminal_id, cycle_id, first_session_id, status } = cycle;
  const wanted = saleIds ? 'SELECT sale_id FROM pos_sales WHERE sale_id IN (:saleIds)' : SALES_OF_CYCLE;
  return db.select(
    `SELECT sales.sale_id, sales.total_amount, COALESCE((${COST}), 0) AS cost, payments.sale_payment_id,
       payments.payment_method_id, payments.amount, companies.currency
     FROM (${wanted}) AS wanted
     JOIN pos_sales AS sales ON sales.sale_id = wanted.sale_id
     JOIN companies ON companies.company_id = sales.company_id
     JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
     LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = payments.session_id
     WHERE sales.status <> 'CANCELLED' AND :cycle_id = COALESCE(${COUNTED_BY},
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

/** Completes the payments of a sale by the cycles that a server of an earlier version has booked them in. */
export const nameBookedCycles = (saleId: number) =>
  db.run(
    `UPDATE pos_sale_payments AS payments SET counting_cycle_id = ${COUNTED_BY}
     WHERE sale_id = ? AND counting_cycle_id IS NULL`,
    [saleId],
  );

/** The most keys in one statement. */
const MOST_KEYS = 10_000;

/** Lets payments name the cycle that counts them from now on. */
export async function nameCycle(
  { cycle_id }: Pick<Cycle, 'cycle_id'>,
  receipts: readonly Pick<Receipt, 'sale_payment_id'>[],
) {
  const keys = receipts.map(({ sale_payment_id }) => sale_payment_id);
  for (let from = 0; from < keys.length; from += MOST_KEYS) {
    const sale_payment_id = keys.slice(from, from + MOST_KEYS);
    await SalePayment.update({ counting_cycle_id: cycle_id }, { sale_payment_id });
  }
}

const balanceOf = (fund: keyof Split) =>
  `SUM(CASE WHEN funds.code <> '${fund}' THEN 0 WHEN movement_type = 'IN' THEN movements.amount
    ELSE -movements.amount END) AS ${fund}`;

/** What a cycle holds of each sale in the two funds, and how much of it names payments that a change has replaced. */
export function findHeldSplits({ company_id, cycle_id }: Cycle, saleIds?: readonly number[]) {
  return db.select<Split & { sale_id: number; replaced: number }>(
    `SELECT source_sale_id AS sale_id, ${balanceOf('inventory')}, ${balanceOf('profit')},
       COUNT(source_payment_id) - COUNT(payments.sale_payment_id) AS replaced
     FROM pos_cash_fund_movements AS movements JOIN pos_cash_funds AS funds ON funds.fund_id = movements.fund_id
     LEFT JOIN pos_sale_payments AS payments ON payments.sale_payment_id = source_payment_id
     WHERE movements.company_id = :company_id AND movements.operational_cycle_id = :cycle_id
       AND source_sale_id ${saleIds ? 'IN (:saleIds)' : 'IS NOT NULL'}
     GROUP BY source_sale_id`,
    { company_id, cycle_id, saleIds },
  );
}
