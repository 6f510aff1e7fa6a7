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
import { retrieving } from './retrieving.ts';

/** Somebody without a company sees one in which there is nothing. */
const companyOf = ({ user }: Request) => user.company_id;

/** What somebody asks of the dashboard, as far as she may see it. */
async function readReport(request: Request): Promise<Report> {
  const { query, user } = request;
  const companyId = companyOf(request);
  return { companyId, period: parsePeriod(query), ...(await readVisibleScope(query, user)) };
}

const sessionOf = ({ query }: Request) => Math.max(leadingInteger(query.sessionId) ?? 0, 0);

export const DashboardController = {
  getAdminStats: retrieving(
    'admin dashboard statistics',
    async request => ({ data: await getAdminStats(await readReport(request), sessionOf(request)) }),
    { log: 'Dashboard stats error:' },
  ),

  getShiftStats: retrieving(
    'register session statistics',
    async request => ({ data: await getShiftStats(await readReport(request), sessionOf(request)) }),
    { log: 'Dashboard session stats error:' },
  ),

  getRecentActivities: retrieving('recent stock movements', async request => ({
    data: await getRecentStockMovements(companyOf(request), leadingInteger(request.query.limit)),
  })),

  getCategoryDistribution: retrieving('category distribution', async request => ({
    data: await getCategoryDistribution(companyOf(request)),
  })),

  getSupplierContribution: retrieving('supplier contribution', async request => ({
    data: await getSupplierContribution(companyOf(request)),
  })),
};
