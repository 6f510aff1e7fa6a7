import type { Request } from 'express';
import { type Failing, HttpError } from '../../lib/errors.ts';
import { readScope, readVisibleScope } from '../../services/reports/reportScope.ts';
import { getSellingReport } from '../../services/reports/sellingReport.ts';
import {
  getCriticalStockLevels,
  getStockSummaryByLocation,
  getZeroQuantityAlerts,
} from '../../services/reports/stockReports.ts';
import { getSupplierSupplyAnalysis } from '../../services/reports/supplierReport.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { type Answer, answer } from '../answer.ts';

type Work = (companyId: number, query: Request['query'], user: Request['user']) => Promise<Answer> | Answer;

/** A report on the company of the signed-in user. Whoever asks has to name one, but cannot choose another. */
const report = (work: Work, failing: Failing) =>
  answer(async ({ user, query }) => {
    if (!query.company_id) throw new HttpError(400, 'Company ID is required');
    return work(user.company_id ?? 0, query, user);
  }, failing);

const NO_PURCHASES = 'not available because purchase orders are no longer tracked in the POS-only workflow.';

export const ReportController = {
  getSellingReport: report(
    async (companyId, query, user) => ({
      message: 'Selling report retrieved successfully',
      ...(await getSellingReport(companyId, await readVisibleScope(query, user, companyId), query)),
    }),
    { log: 'Selling report error:', message: 'Failed to retrieve selling report' },
  ),

  getCriticalStockLevels: report(
    async (companyId, query) => ({
      message: 'Critical stock levels retrieved successfully',
      data: await getCriticalStockLevels(companyId, readScope(query).locationIds),
    }),
    { log: 'Critical stock levels error:', message: 'Failed to retrieve critical stock levels' },
  ),

  getStockSummaryByLocation: report(
    async companyId => ({
      message: 'Stock summary by location retrieved successfully',
      data: await getStockSummaryByLocation(companyId),
    }),
    { log: 'Stock summary error:', message: 'Failed to retrieve stock summary' },
  ),

  getZeroQuantityAlerts: report(
    async (companyId, query) => ({
      message: 'Zero quantity alerts retrieved successfully',
      data: await getZeroQuantityAlerts(companyId, readScope(query).locationIds),
    }),
    { log: 'Zero quantity alerts error:', message: 'Failed to retrieve zero quantity alerts' },
  ),

  getSupplierSupplyAnalysis: report(
    async (companyId, query) => {
      const data = await getSupplierSupplyAnalysis(companyId, readScope(query).locationIds);
      if (data.length > 0) return { message: 'Supplier supply analysis retrieved successfully', data };
      return { message: 'No supplier supply data found for the selected filters.', data };
    },
    {
      log: 'Error fetching supplier supply analysis:',
      message: 'Failed to retrieve supplier supply analysis',
    },
  ),

  getProductPurchaseAnalysis: report(
    () => ({ message: `Product purchase analysis is ${NO_PURCHASES}`, data: [] }),
    { log: 'Product purchase analysis error:', message: 'Failed to retrieve product purchase analysis' },
  ),

  getPurchaseReport: report(
    (_companyId, { page, limit }) => ({
      message: `Purchase reports are ${NO_PURCHASES}`,
      data: [],
      summary: { total_spent: 0, total_quantity: 0, total_orders: 0, avg_order_value: 0 },
      pagination: {
        currentPage: leadingInteger(page) || 1,
        totalPages: 0,
        totalItems: 0,
        itemsPerPage: leadingInteger(limit) || 10,
      },
    }),
    { log: 'Purchase report error:', message: 'Failed to retrieve purchase report' },
  ),
};
