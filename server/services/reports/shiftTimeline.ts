import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { findUserNames } from './cashierSales.ts';
import { sessionsInScopeSql } from './reportScope.ts';
import { lineProfitSql, type ReportFilter, reportParameters, soldInPeriodSql } from './reportSql.ts';

interface Shift {
  session_id: number;
  company_id: number;
  terminal_id: number;
  user_id: number;
  status: string;
  opening_description: string | null;
  closing_description: string | null;
  opened_at: string;
  closed_at: string | null;
  total_sales: number;
  total_sold: number;
  /** Profit of sales that the report excludes, because they have another date or place. */
  profit_elsewhere: number;
}

/** Register sessions that were opened in the period, each with all its sales, whatever their date. */
export async function getShiftTimeline(report: ReportFilter) {
  const opened = `${sessionsInScopeSql(report)} AND sessions.opened_at BETWEEN :from AND :to`;
  const shifts = await db.select<Shift>(
    `SELECT session_id, company_id, terminal_id, COALESCE(user_id, 0) AS user_id, status, opening_description,
       closing_description, opened_at, closed_at, COALESCE(sales, 0) AS total_sales,
       COALESCE(amount, 0) AS total_sold, COALESCE(profit, 0) AS profit_elsewhere
     FROM (SELECT * FROM ${opened}) AS shifts LEFT JOIN (
       SELECT register_session_id, COUNT(*) AS sales, SUM(total_amount) AS amount,
         SUM(CASE WHEN ${soldInPeriodSql(report)} THEN 0 ELSE (
           SELECT SUM(${lineProfitSql}) FROM pos_sale_items AS items WHERE items.sale_id = sales.sale_id) END) AS profit
       FROM pos_sales AS sales
       WHERE register_session_id IN (SELECT session_id FROM ${opened}) AND status <> 'CANCELLED'
       GROUP BY register_session_id
     ) AS sold ON register_session_id = session_id
     ORDER BY opened_at, session_id`,
    reportParameters(report),
  );
  const nameOf = await findUserNames(shifts.map(shift => shift.user_id));
  return shifts.map(shift => ({
    ...shift,
    user_name: nameOf(shift.user_id),
    total_sold: roundMoney(shift.total_sold),
  }));
}

/** Number of registers that are open now, even if they were opened before the period. */
export async function countOpenShifts(report: ReportFilter) {
  const [row] = await db.select<{ count: number }>(
    `SELECT COUNT(*) AS count FROM ${sessionsInScopeSql(report)} AND sessions.status = 'OPEN'`,
    reportParameters(report),
  );
  return row?.count ?? 0;
}
