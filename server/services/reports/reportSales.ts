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
 * The money that came in on the days of a report, or in its register session. It counts when and where it was received,
 * also for a sale of another day or place, which `is_sold` tells apart.
 */
export function receivedSql(report: Report): string {
  const isSold = `${isSoldThen(report)}${report.sessionId ? ` OR ${isSoldThere(report)}` : ''}`;
  const isReceived = report.sessionId
    ? 'payments.session_id = :sessionId'
    : 'payments.received_at BETWEEN :from AND :to';
  // Few payments lead to their sales, and not all sales to their payments.
  return `
    SELECT payments.sale_id, payments.payment_method_id, payments.amount,
      CASE WHEN ${isSold} THEN 1 ELSE 0 END AS is_sold
    FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales
    WHERE ${isReceived} AND sales.sale_id = payments.sale_id
      AND ${OF_COMPANY}${isReceivedThere(report)}`;
}

/** At the registers of the report's places. What came in beside all registers counts where its sale does. */
function isReceivedThere(report: Report) {
  const ofSale = inScope(report, 'sales');
  const shifts = `SELECT sessions.session_id FROM ${shiftsAt(report)}`;
  // The plus keeps the payments on the index of their days.
  return ofSale && ` AND (+payments.session_id IN (${shifts}) OR +payments.session_id IS NULL${ofSale})`;
}
