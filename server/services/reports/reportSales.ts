import { db } from '../../lib/database.ts';
import { businessDateTimeSql, businessPeriodSql } from '../../utils/businessTime.ts';
import type { Period } from './reportPeriod.ts';
import { inScope, type ReportScope, shiftsAt } from './reportScope.ts';

// The words in which every report asks for sales, their money and their profit.

/** Whose sales a report covers, when and where. */
export interface Report extends ReportScope {
  companyId: number;
  period: Period;
  /** The register session to which its sales and its money are limited, if any. */
  sessionId?: number;
}

/** The first and the last moment of a period. */
export const boundsOf = ({ startDate, endDate }: Period) => ({
  from: `${startDate} 00:00:00`,
  to: `${endDate} 23:59:59`,
});

/** The parameters of every statement below. */
export const parametersOf = ({ period, ...report }: Report) => ({ ...report, ...boundsOf(period) });

const OF_COMPANY = "sales.company_id = :companyId AND sales.status <> 'CANCELLED'";

/** When a sale was made. */
export const saleTime = () => businessDateTimeSql('sales.sale_date', db.dialect);

/** Sold between the first and the last moment. */
export const duringDays = () => businessPeriodSql('sales.sale_date', db.dialect);

/** Sold on the days of a report, at its places. */
export const isSoldThen = (report: Report) => `${duringDays()}${inScope(report, 'sales')}`;

/** Sold by the register session of a report, whatever date the sale has. */
const isSoldThere = (report: Report) =>
  `sales.register_session_id IN (SELECT sessions.session_id FROM ${shiftsAt(report)} AND session_id = :sessionId)`;

/** The condition of the sales of a report; those on credit count from the day on which they were made. */
export const areSold = (report: Report) =>
  `${OF_COMPANY} AND ${report.sessionId ? isSoldThere(report) : isSoldThen(report)}`;

/** How many units of the stock a line took. Its quantity counts packs. */
export const LINE_UNITS = `COALESCE(items.quantity, 0)
  * COALESCE(NULLIF(items.presentation_equivalence_units, 0), 1)`;

/** What the goods of a line cost. */
const LINE_COST = `COALESCE(items.cost_price, 0) * ${LINE_UNITS}`;

/** What a line earns before tax. */
export const LINE_PROFIT = `(COALESCE(items.unit_price, 0) * COALESCE(items.quantity, 0)
  - COALESCE(items.discount, 0) - ${LINE_COST})`;

/**
 * The money that came in on the days of a report. It counts when and where it was received, also for a sale of another
 * day or place, which `is_sold` tells apart. An early sale without payments came with its money.
 */
export function receivedSql(report: Report): string {
  const isSold = `${isSoldThen(report)}${report.sessionId ? ` OR ${isSoldThere(report)}` : ''}`;
  // The payments of the days lead to their sales, and not all sales to their payments.
  return `
    SELECT payments.sale_id, payments.payment_method_id, payments.amount,
      CASE WHEN ${isSold} THEN 1 ELSE 0 END AS is_sold
    FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales
    WHERE payments.received_at BETWEEN :from AND :to AND sales.sale_id = payments.sale_id
      AND ${OF_COMPANY}${receivedBy(report)}
    UNION ALL
    SELECT sales.sale_id, sales.payment_method_id, sales.total_amount, 1
    FROM pos_sales AS sales
    WHERE ${areSold(report)} AND ${CAME_PAID}`;
}

/**
 * The condition of payments that the registers of a report took. The register may be another one than that of the sale,
 * and counts for the sale alone where the payment names none.
 */
function receivedBy(report: Report) {
  const shifts = `SELECT sessions.session_id FROM ${shiftsAt(report)}`;
  const ofSale = inScope(report, 'sales');
  // The plus keeps the payments on the index of their days.
  const here =
    ofSale && ` AND (+payments.session_id IN (${shifts}) OR +payments.session_id IS NULL${ofSale})`;
  if (!report.sessionId) return here;
  return `${here} AND (payments.session_id = :sessionId
    OR payments.session_id IS NULL AND sales.register_session_id = :sessionId)`;
}

/** Early sales have no payments of their own: they were paid whole when they were made. */
const CAME_PAID = `sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'
  AND sales.payment_method_id IS NOT NULL
  AND NOT EXISTS (SELECT 1 FROM pos_sale_payments AS paid WHERE paid.sale_id = sales.sale_id)`;
