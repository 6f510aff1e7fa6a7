import { db } from '../../lib/database.ts';
import type { OperationalCycle } from './operationalCycleReading.ts';
import type { Receipt, Split } from './saleSplit.ts';

/**
 * The sales of the cycle's days at its terminal, those for which its registers took a payment, and those of which it
 * holds money already.
 */
const SALES_OF_CYCLE = `
  SELECT sale_id FROM pos_sales
  WHERE company_id = :company_id AND terminal_id = :terminal_id AND sale_date >= :firstDay
  UNION
  SELECT payments.sale_id FROM pos_register_sessions AS sessions
  JOIN pos_sale_payments AS payments ON payments.session_id = sessions.session_id
  WHERE sessions.terminal_id = :terminal_id AND sessions.opened_at >= :from
  UNION
  SELECT source_sale_id FROM pos_cash_fund_movements
  WHERE company_id = :company_id AND operational_cycle_id = :cycle_id`;

const COST = `SELECT SUM(cost_price * quantity * COALESCE(NULLIF(presentation_equivalence_units, 0), 1))
  FROM pos_sale_items AS items WHERE items.sale_id = sales.sale_id`;

/**
 * The money that counts in a cycle: what the registers of its terminal received that were opened in its time, and no
 * other cycle holds. The register decides, because the clock may be set back while it is open.
 */
export function findReceipts(cycle: OperationalCycle, saleIds?: readonly number[]): Promise<Receipt[]> {
  const { company_id, terminal_id, cycle_id, effective_opened_at: from, closed_at } = cycle;
  const wanted = saleIds ? 'SELECT sale_id FROM pos_sales WHERE sale_id IN (:saleIds)' : SALES_OF_CYCLE;
  return db.select(
    `SELECT sales.sale_id, sales.total_amount, COALESCE((${COST}), 0) AS cost, payments.sale_payment_id,
       payments.payment_method_id, payments.amount, companies.currency
     FROM (${wanted}) AS wanted
     JOIN pos_sales AS sales ON sales.sale_id = wanted.sale_id
     JOIN companies ON companies.company_id = sales.company_id
     JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
     LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = payments.session_id
     WHERE sales.status <> 'CANCELLED'
       AND COALESCE(sessions.terminal_id, sales.terminal_id) = :terminal_id
       AND COALESCE(sessions.opened_at, payments.received_at) >= :from AND payments.received_at <= :to
       AND NOT EXISTS (
         SELECT 1 FROM pos_cash_fund_movements AS others
         WHERE others.source_sale_id = sales.sale_id AND others.operational_cycle_id <> :cycle_id
           AND others.source_payment_id = payments.sale_payment_id)
     ORDER BY sales.sale_id, payments.sale_payment_id`,
    {
      company_id,
      terminal_id,
      cycle_id,
      from,
      to: closed_at ?? '9999-01-01 00:00:00',
      firstDay: from.slice(0, 10),
      saleIds,
    },
  );
}

const balanceOf = (fund: keyof Split) =>
  `SUM(CASE WHEN funds.code <> '${fund}' THEN 0 WHEN movement_type = 'IN' THEN movements.amount
    ELSE -movements.amount END) AS ${fund}`;

/** What a cycle holds of each sale in the two funds, and how much of it names payments that a change has replaced. */
export function findHeldSplits({ company_id, cycle_id }: OperationalCycle, saleIds?: readonly number[]) {
  return db.select<Split & { sale_id: number; replaced: number }>(
    `SELECT source_sale_id AS sale_id, ${balanceOf('inventory')}, ${balanceOf('profit')},
       COUNT(source_payment_id) - COUNT(payments.sale_payment_id) AS replaced
     FROM pos_cash_fund_movements AS movements JOIN pos_cash_funds AS funds ON funds.fund_id = movements.fund_id
     LEFT JOIN pos_sale_payments AS payments ON payments.sale_payment_id = source_payment_id
     WHERE movements.company_id = :company_id AND operational_cycle_id = :cycle_id
       AND source_sale_id ${saleIds ? 'IN (:saleIds)' : 'IS NOT NULL'}
     GROUP BY source_sale_id`,
    { company_id, cycle_id, saleIds },
  );
}
