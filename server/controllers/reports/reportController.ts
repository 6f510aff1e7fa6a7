import type { Request } from 'express';
import { type Failing, HttpError } from '../../lib/errors.ts';
import { readScope } from '../../services/reports/reportScope.ts';
import { getSellingReport } from '../../services/reports/sellingReport.ts';
import {
  getCriticalStockLevels,
  getStockSummaryByLocation,
  getZeroQuantityAlerts,
} from '../../services/reports/stockReports.ts';
import { getSupplierSupplyAnalysis } from '../../services/reports/supplierReport.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import type { Answer } from '../answer.ts';
import { retrieving } from './retrieving.ts';

type Work = (companyId: number, request: Request) => Promise<Partial<Answer>> | Partial<Answer>;

/** A report on the company of the signed-in user. Whoever asks has to name one, but cannot choose another. */
const report = (name: string, work: Work, failing?: Partial<Failing>) =>
  retrieving(
    name,
    async request => {
      if (!request.query.company_id) throw new HttpError(400, 'Company ID is required');
      return work(request.user.company_id, request);
    },
    failing,
  );

const NO_PURCHASES = 'not available because purchase orders are no longer tracked in the POS-only workflow.';

export const ReportController = {
  getSellingReport: report('selling report', (companyId, { query }) =>
    getSellingReport(companyId, readScope(query), query),
  ),

  getCriticalStockLevels: report('critical stock levels', async (companyId, { query }) => ({
    data: await getCriticalStockLevels(companyId, readScope(query).locationIds),
  })),

  getStockSummaryByLocation: report('stock summary', async companyId => ({
    message: 'Stock summary by location retrieved successfully',
    data: await getStockSummaryByLocation(companyId),
  })),

  getZeroQuantityAlerts: report('zero quantity alerts', async (companyId, { query }) => ({
    data: await getZeroQuantityAlerts(companyId, readScope(query).locationIds),
  })),

  getSupplierSupplyAnalysis: report(
    'supplier supply analysis',
    async (companyId, { query }) => {
      const data = await getSupplierSupplyAnalysis(companyId, readScope(query).locationIds);
      if (data.length > 0) return { data };
      return { message: 'No supplier supply data found for the selected filters.', data };
    },
    { log: 'Error fetching supplier supply analysis:' },
  ),

  getProductPurchaseAnalysis: report('product purchase analysis', () => ({
    message: `Product purchase analysis is ${NO_PURCHASES}`,
    data: [],
  })),

  getPurchaseReport: report('purchase report', (_companyId, { query: { page, limit } }) => ({
    message: `Purchase reports are ${NO_PURCHASES}`,
    data: [],
    summary: { total_spent: 0, total_quantity: 0, total_orders: 0, avg_order_value: 0 },
    pagination: {
      currentPage: leadingInteger(page) || 1,
      totalPages: 0,
      totalItems: 0,
      itemsPerPage: leadingInteger(limit) || 10,
    },
  })),
};
