import type { Request } from 'express';
import { getAdminStats } from '../../services/reports/dashboardFigures.ts';
import {
  getCategoryDistribution,
  getRecentStockMovements,
  getSupplierContribution,
} from '../../services/reports/dashboardLists.ts';
import { parsePeriod } from '../../services/reports/reportPeriod.ts';
import { readScope } from '../../services/reports/reportScope.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { answer } from '../answer.ts';

/** Somebody without a company sees one in which there is nothing. */
const companyOf = ({ user }: Request) => user.company_id ?? 0;

export const DashboardController = {
  getAdminStats: answer(
    async request => {
      const { query } = request;
      const report = { companyId: companyOf(request), period: parsePeriod(query), ...readScope(query) };
      const sessionId = Math.max(leadingInteger(query.sessionId) ?? 0, 0);
      return {
        message: 'Admin dashboard statistics retrieved successfully',
        data: await getAdminStats(report, sessionId),
      };
    },
    { log: 'Dashboard stats error:', message: 'Failed to retrieve admin dashboard statistics' },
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
