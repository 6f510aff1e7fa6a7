import { db } from '../../lib/database.ts';
import { roundMoney } from '../../utils/amounts.ts';
import { findUserNames } from './cashierSales.ts';
import { CAME_PAID, parametersOf, type Report } from './reportSales.ts';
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

/** The register sessions that were opened in a period, each with what it took in, whenever that was. */
export async function getShiftTimeline(report: Report) {
  const [shifts, received] = await Promise.all([findShifts(report), findMoneyOfShifts(report)]);
  const nameOf = await findUserNames(shifts.map(shift => shift.user_id));
  const money = new Map(received.map(row => [row.session_id, row]));
  return shifts.map(shift => ({
    ...shift,
    user_id: shift.user_id ?? 0,
    user_name: nameOf(shift.user_id),
    total_sales: money.get(shift.session_id)?.sales ?? 0,
    total_sold: roundMoney(money.get(shift.session_id)?.amount ?? 0),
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

/** A payment that names no session belongs to that of its sale. */
function findMoneyOfShifts(report: Report) {
  const shifts = `SELECT session_id FROM ${shiftsOf(report)}`;
  return db.select<{ session_id: number; sales: number; amount: number }>(
    `SELECT session_id, COUNT(DISTINCT sale_id) AS sales, SUM(amount) AS amount FROM (
       SELECT payments.session_id, payments.sale_id, payments.amount
       FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
       WHERE payments.session_id IN (${shifts}) AND sales.status <> 'CANCELLED'
       UNION ALL
       SELECT sales.register_session_id, payments.sale_id, payments.amount
       FROM pos_sale_payments AS payments CROSS JOIN pos_sales AS sales
       WHERE payments.session_id IS NULL AND sales.sale_id = payments.sale_id
         AND sales.register_session_id IN (${shifts}) AND sales.status <> 'CANCELLED'
       UNION ALL
       SELECT sales.register_session_id, sales.sale_id, sales.total_amount FROM pos_sales AS sales
       WHERE sales.register_session_id IN (${shifts}) AND ${CAME_PAID}
     ) AS received GROUP BY session_id`,
    parametersOf(report),
  );
}
