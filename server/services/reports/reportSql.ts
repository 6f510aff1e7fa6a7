import { db } from '../../lib/database.ts';
import { businessDateTimeSql, businessPeriodSql } from '../../utils/businessTime.ts';
import type { Period } from './reportPeriod.ts';
import { type ReportScope, scopeSql, sessionsInScopeSql } from './reportScope.ts';

// SQL fragments for sales, their payments and their profit, shared by all reports.

/** Company, period and scope of a report. */
export interface ReportFilter extends ReportScope {
  companyId: number;
  period: Period;
  /** Register session to which sales and payments are limited, if any. */
  sessionId?: number;
}

/** First and last second of a period, as query parameters. */
export const periodBounds = ({ startDate, endDate }: Period) => ({
  from: `${startDate} 00:00:00`,
  to: `${endDate} 23:59:59`,
});

/** Parameters of all statements below. */
export const reportParameters = ({ period, ...report }: ReportFilter) => ({
  ...report,
  ...periodBounds(period),
});

const companySalesSql = "sales.company_id = :companyId AND sales.status <> 'CANCELLED'";

/** Time of a sale. */
export const saleTimeSql = () => businessDateTimeSql('sales.sale_date', db.dialect);

/** Condition: sold between `:from` and `:to`. */
export const soldBetweenSql = () => businessPeriodSql('sales.sale_date', db.dialect);

/** Condition: sold in the period and scope of the report. */
export const soldInPeriodSql = (report: ReportFilter) => `${soldBetweenSql()}${scopeSql(report, 'sales')}`;

/** Condition: sold in the register session of the report, whatever the date of the sale. */
const soldInSessionSql = (report: ReportFilter) =>
  `sales.register_session_id IN (SELECT sessions.session_id FROM ${sessionsInScopeSql(report)} AND session_id = :sessionId)`;

/** Condition for the sales of a report. Sales on credit count on the day of the sale, not of the payment. */
export const reportedSalesSql = (report: ReportFilter) =>
  `${companySalesSql} AND ${report.sessionId ? soldInSessionSql(report) : soldInPeriodSql(report)}`;

const sizeSql = 'items.presentation_equivalence_units';
const packagesPerUnitSql = `ROUND(1e0 / ${sizeSql})`;
/**
 * Stock units in one pack of a line, by the rule of `exactSize`: a bottle of a six-pack is a sixth of it, and not
 * 0.166667.
 */
export const lineSizeSql = `CASE
  WHEN ${sizeSql} < 1 AND ROUND(${sizeSql}, 4) <> ${sizeSql} AND ROUND(1e0 / ${packagesPerUnitSql}, 6) = ${sizeSql}
  THEN 1e0 / ${packagesPerUnitSql} ELSE COALESCE(NULLIF(${sizeSql}, 0), 1) END`;

/** Stock units of a line, whose quantity counts packs. */
export const lineUnitsSql = `COALESCE(items.quantity, 0) * ${lineSizeSql}`;

/** Cost of the goods of a line. */
const lineCostSql = `COALESCE(items.cost_price, 0) * ${lineUnitsSql}`;

/** Profit of a line before tax. */
export const lineProfitSql = `(COALESCE(items.unit_price, 0) * COALESCE(items.quantity, 0)
  - COALESCE(items.discount, 0) - ${lineCostSql})`;

/**
 * Query for the payments that were received in the period or register session of a report. They count at the time and
 * place of receipt, even if the sale has another date or place; `is_sold` is 1 if the sale belongs to the report as
 * well.
 */
export function receivedPaymentsSql(report: ReportFilter): string {
  const isSold = `${soldInPeriodSql(report)}${report.sessionId ? ` OR ${soldInSessionSql(report)}` : ''}`;
  const isReceived = report.sessionId
    ? 'payments.session_id = :sessionId'
    : 'payments.received_at BETWEEN :from AND :to';
  // CROSS JOIN makes SQLite start with the few payments instead of all sales.
  return `
    SELECT payments.sale_id, payments.payment_method_id, payments.amount,
      CASE WHEN ${isSold} THEN 1 ELSE 0 END AS is_sold
    FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales
    WHERE ${isReceived} AND sales.sale_id = payments.sale_id
      AND ${companySalesSql}${receivedInScopeSql(report)}`;
}

/**
 * Condition: received by a register in the scope of the report. Payments outside all registers count at the place of
 * their sale.
 */
function receivedInScopeSql(report: ReportFilter) {
  const ofSale = scopeSql(report, 'sales');
  const shifts = `SELECT sessions.session_id FROM ${sessionsInScopeSql(report)}`;
  // The unary plus keeps SQLite from using the index of sessions instead of that of payment dates.
  return ofSale && ` AND (+payments.session_id IN (${shifts}) OR +payments.session_id IS NULL${ofSale})`;
}
