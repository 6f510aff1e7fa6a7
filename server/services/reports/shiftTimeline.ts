import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { findUserNames } from './cashierSales.ts';
import { isSoldThen, LINE_PROFIT, parametersOf, type Report } from './reportSales.ts';
import { shiftsAt } from './reportScope.ts';

interface Shift {
  session_id: number;
  company_id: number;
  terminal_id: number;
  user_id: number | null;
  status: string;
  opening_description: string | null;
  closing_description: string | null;
  opened_at: string;
  closed_at: string | null;
}

/** The register sessions that were opened in a period, each with what it sold, whenever that was. */
export async function getShiftTimeline(report: Report) {
  const [shifts, sales] = await Promise.all([findShifts(report), findSalesOfShifts(report)]);
  const nameOf = await findUserNames(shifts.map(shift => shift.user_id));
  const sold = new Map(sales.map(row => [row.session_id, row]));
  return shifts.map(shift => ({
    ...shift,
    user_id: shift.user_id ?? 0,
    user_name: nameOf(shift.user_id),
    total_sales: sold.get(shift.session_id)?.sales ?? 0,
    total_sold: roundMoney(sold.get(shift.session_id)?.amount ?? 0),
    /** What it earned with sales that the report leaves out, because they have another date or place. */
    profit_elsewhere: sold.get(shift.session_id)?.profit_elsewhere ?? 0,
  }));
}

const shiftsOf = (report: Report) => `${shiftsAt(report)} AND sessions.opened_at BETWEEN :from AND :to`;

/** The registers that are open now, whenever that was done. */
export async function countOpenShifts(report: Report) {
  const [row] = await db.select<{ count: number }>(
    `SELECT COUNT(*) AS count FROM ${shiftsAt(report)} AND sessions.status = 'OPEN'`,
    parametersOf(report),
  );
  return row?.count ?? 0;
}

const findShifts = (report: Report) =>
  db.select<Shift>(
    `SELECT session_id, company_id, terminal_id, user_id, status, opening_description, closing_description,
       opened_at, closed_at
     FROM ${shiftsOf(report)} ORDER BY opened_at, session_id`,
    parametersOf(report),
  );

const findSalesOfShifts = (report: Report) =>
  db.select<Record<'session_id' | 'sales' | 'amount' | 'profit_elsewhere', number>>(
    `SELECT register_session_id AS session_id, COUNT(*) AS sales, SUM(total_amount) AS amount,
       SUM(CASE WHEN ${isSoldThen(report)} THEN 0 ELSE (
         SELECT SUM(${LINE_PROFIT}) FROM pos_sale_items AS items WHERE items.sale_id = sales.sale_id) END) AS profit_elsewhere
     FROM pos_sales AS sales
     WHERE register_session_id IN (SELECT session_id FROM ${shiftsOf(report)}) AND status <> 'CANCELLED'
     GROUP BY register_session_id`,
    parametersOf(report),
  );
