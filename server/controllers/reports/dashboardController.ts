import type { Request } from 'express';
import { getAdminStats, getShiftStats } from '../../services/reports/dashboardFigures.ts';
import {
  getCategoryDistribution,
  getRecentStockMovements,
  getSupplierContribution,
} from '../../services/reports/dashboardLists.ts';
import { parsePeriod } from '../../services/reports/reportPeriod.ts';
import type { Report } from '../../services/reports/reportSales.ts';
import { readVisibleScope } from '../../services/reports/reportScope.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { answer } from '../answer.ts';

/** Somebody without a company sees one in which there is nothing. */
const companyOf = ({ user }: Request) => user.company_id ?? 0;

/** What somebody asks of the dashboard, as far as she may see it. */
async function readReport(request: Request): Promise<Report> {
  const { query, user } = request;
  const companyId = companyOf(request);
  return { companyId, period: parsePeriod(query), ...(await readVisibleScope(query, user, companyId)) };
}

const sessionOf = ({ query }: Request) => Math.max(leadingInteger(query.sessionId) ?? 0, 0);

export const DashboardController = {
  getAdminStats: answer(
    async request => ({
      message: 'Admin dashboard statistics retrieved successfully',
      data: await getAdminStats(await readReport(request), sessionOf(request)),
    }),
    { log: 'Dashboard stats error:', message: 'Failed to retrieve admin dashboard statistics' },
  ),

  getShiftStats: answer(
    async request => ({
      message: 'Register session statistics retrieved successfully',
      data: await getShiftStats(await readReport(request), sessionOf(request)),
    }),
    {
      log: 'Dashboard session stats error:',
      message: 'Failed to retrieve register session statistics',
    },
  ),

  getRecentActivities: answer(
    async request => ({
      message: 'Recent stock movements retrieved successfully',
      data: await getRecentStockMovements(companyOf(request), leadingInteger(request.query.limit)),
    }),
    { log: 'Recent stock movements error:', message: 'Failed to retrieve recent stock movements' },
  ),

  getCategoryDistribution: answer(
    async request => ({
      message: 'Category distribution retrieved successfully',
      data: await getCategoryDistribution(companyOf(request)),
    }),
    { log: 'Category distribution error:', message: 'Failed to retrieve category distribution' },
  ),

  getSupplierContribution: answer(
    async request => ({
      message: 'Supplier contribution retrieved successfully',
      data: await getSupplierContribution(companyOf(request)),
    }),
    { log: 'Supplier contribution error:', message: 'Failed to retrieve supplier contribution' },
  ),
};
