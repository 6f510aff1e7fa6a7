/*
 * Gathers the figures of the dashboard for one company. `getAdminStats` starts its reads together
 * and then derives the totals, the days, the cashiers and part of the shift profits from a single
 * list of sales totals, so these figures rest on the same rows. `getShiftStats` repeats two of the
 * reads for one register session, over the days of that session.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { businessDay, formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getSalesByCashier } from './cashierSales.ts';
import { getSalesByPaymentMethod } from './paymentMethodSales.ts';
import type { ReportFilter } from './reportSql.ts';
import { findSalesTotals, findTopProducts, sumSalesTotals } from './salesTotals.ts';
import { countOpenShifts, getShiftTimeline } from './shiftTimeline.ts';

/** Payments and sales of a register session on all its days, which may extend beyond the period of the report. */
export async function getShiftStats(report: ReportFilter, session_id: number) {
  // The company is part of the condition, so a session of another company counts as not found and
  // gives empty lists.
  const shift = await RegisterSession.findOne({ where: { session_id, company_id: report.companyId } });
  if (!shift) return { shiftSalesByPaymentMethod: [], shiftSalesByCashier: [] };
  const { opened_at, closed_at } = shift;
  // A session that is still open has no closing time. Null becomes undefined here so that
  // `businessDay` falls back to today.
  const days = { startDate: businessDay(opened_at), endDate: businessDay(closed_at ?? undefined) };
  // The days come last to replace those of the period, while its other members and the scope
  // remain. It must be a copy, because `getAdminStats` uses the same report in parallel reads.
  const ofShift = { ...report, sessionId: session_id, period: { ...report.period, ...days } };
  const [shiftSalesByPaymentMethod, sold] = await Promise.all([
    getSalesByPaymentMethod(ofShift),
    findSalesTotals(ofShift),
  ]);
  return { shiftSalesByPaymentMethod, shiftSalesByCashier: await getSalesByCashier(sold) };
}

/**
 * Dashboard of a period, with the figures of one register session if `sessionId` is given. All parts are read in
 * parallel.
 */
export async function getAdminStats(report: ReportFilter, sessionId: number) {
  // The names on the left follow the order of the calls below, so both lists must be changed
  // together. If one read fails, the whole dashboard fails.
  const [counts, openShiftsCount, sold, salesByPaymentMethod, topProducts, shifts, shiftStats] =
    await Promise.all([
      countRecords(report.companyId),
      countOpenShifts(report),
      findSalesTotals(report),
      getSalesByPaymentMethod(report),
      findTopProducts(report),
      getShiftTimeline(report),
      getShiftStats(report, sessionId),
    ]);
  const ofSessions = Map.groupBy(sold, row => row.session_id);
  const shiftTimeline = shifts.map(({ profit_elsewhere, ...shift }) => {
    // A session without sales in the list keeps just its `profit_elsewhere`.
    const own = ofSessions.get(shift.session_id) ?? [];
    // Starts from the profit that the sales list does not contain: 3 elsewhere with rows of 12.5
    // and 7.25 gives 22.75. `Number` makes sure that values are added and not joined as text.
    const profit = own.reduce((sum, row) => sum + Number(row.profit), profit_elsewhere);
    return { ...shift, total_profit: roundMoney(profit) };
  });
  const { type, startDate, endDate, selectedDate } = report.period;
  const { salesAmount, profit: profitAmount } = sumSalesTotals(sold);
  // Days without sales get no entry. The comparison needs no case for equal days, since grouping
  // leaves each day once.
  const salesByDay = [...Map.groupBy(sold, row => row.day)]
    .map(([day, rows]) => ({ day, ...sumSalesTotals(rows) }))
    .toSorted((a, b) => (a.day < b.day ? -1 : 1));
  const salesByCashier = await getSalesByCashier(sold);
  return {
    /** Current time of the shop, whatever the time zone of the viewer. */
    now: formatBusinessDateTime(),
    ...counts,
    salesAmount,
    profitAmount,
    openShiftsCount,
    salesByDay,
    profitByDay: salesByDay.map(({ day, profit }) => ({ day, profit })),
    salesByPaymentMethod,
    salesByCashier,
    ...shiftStats,
    topProducts,
    shiftTimeline,
    shiftTimelineToday: shiftTimeline.filter(shift => shift.opened_at.startsWith(selectedDate)),
    shiftTimelineLastWeek: shiftTimeline,
    period: { type, startDate, endDate },
    // Member names that earlier clients read.
    todaySalesAmount: salesAmount,
    todayProfitAmount: profitAmount,
    todaySalesByPaymentMethod: salesByPaymentMethod,
    todaySalesByCashier: salesByCashier,
  };
}

/**
 * Each key becomes a column name and a member of the dashboard; each value is the SQL that follows
 * FROM. The values go into the statement as they are, so they must remain fixed text, with the
 * company passed as a parameter. None of these counts depends on the period.
 */
const COUNTED = {
  totalCategories: 'categories WHERE company_id = :companyId',
  totalProducts: 'products WHERE company_id = :companyId AND deleted_at IS NULL',
  totalUsers: 'users WHERE company_id = :companyId AND deleted_at IS NULL',
  totalSuppliers: 'suppliers WHERE company_id = :companyId AND deleted_at IS NULL',
  totalLocations: 'locations WHERE company_id = :companyId AND deleted_at IS NULL',
  totalOrders: 'pos_sales WHERE company_id = :companyId',
  totalTerminals: `pos_terminals WHERE deleted_at IS NULL AND location_id IN (
    SELECT location_id FROM locations WHERE company_id = :companyId)`,
};

async function countRecords(companyId: number) {
  const counts = Object.entries(COUNTED).map(([name, rows]) => `(SELECT COUNT(*) FROM ${rows}) AS ${name}`);
  const [row] = await db.select<Record<keyof typeof COUNTED, number>>(`SELECT ${counts.join(', ')}`, {
    companyId,
  });
  // A SELECT made up only of subqueries returns exactly one row, which the type of `select` cannot
  // express.
  return row as NonNullable<typeof row>;
}
