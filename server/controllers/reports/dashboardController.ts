/*
 * Answers the dashboard's read requests by turning the query and the signed-in user into arguments
 * for the figure and list services. The two statistics endpoints share one filter of company,
 * period and scope, plus a session number. The three list endpoints pass on the user's company and
 * ignore period and scope. `retrieveHandler` wraps them all and supplies the success and failure
 * messages.
 */
import type { Request } from 'express';
import { getAdminStats, getShiftStats } from '../../services/reports/dashboardFigures.ts';
import {
  getCategoryDistribution,
  getRecentStockMovements,
  getSupplierContribution,
} from '../../services/reports/dashboardLists.ts';
import { parsePeriod } from '../../services/reports/reportPeriod.ts';
import { readScope } from '../../services/reports/reportScope.ts';
import type { ReportFilter } from '../../services/reports/reportSql.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { retrieveHandler } from './retrieveHandler.ts';

/** Reads company, period and filters of a dashboard request. A user without a company gets empty results. */
const readReportFilter = ({ query, user }: Request): ReportFilter => ({
  companyId: user.company_id,
  period: parsePeriod(query),
  ...readScope(query),
});

/**
 * A missing or unreadable session becomes 0, and so does a negative one: -4 gives 0, while 12
 * stays 12. The services thus receive a number that is never below zero.
 */
const sessionOf = ({ query }: Request) => Math.max(leadingInteger(query.sessionId) ?? 0, 0);

/**
 * The `log` overrides replace just the log label; the failure message still derives from the name.
 * The limit for recent movements may be undefined and has no upper bound here.
 */
export const DashboardController = {
  getAdminStats: retrieveHandler(
    'admin dashboard statistics',
    async request => ({ data: await getAdminStats(readReportFilter(request), sessionOf(request)) }),
    { log: 'Dashboard stats error:' },
  ),

  getShiftStats: retrieveHandler(
    'register session statistics',
    async request => ({ data: await getShiftStats(readReportFilter(request), sessionOf(request)) }),
    { log: 'Dashboard session stats error:' },
  ),

  getRecentActivities: retrieveHandler('recent stock movements', async ({ user, query }) => ({
    data: await getRecentStockMovements(user.company_id, leadingInteger(query.limit)),
  })),

  getCategoryDistribution: retrieveHandler('category distribution', async ({ user }) => ({
    data: await getCategoryDistribution(user.company_id),
  })),

  getSupplierContribution: retrieveHandler('supplier contribution', async ({ user }) => ({
    data: await getSupplierContribution(user.company_id),
  })),
};
