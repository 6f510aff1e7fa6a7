/*
 * Serves reports on sales, stock and suppliers for the user's company. `reportHandler` checks the
 * query, takes the company from the signed-in user and passes both to a small function that calls
 * the service. What that function returns is laid over the default success message of
 * `retrieveHandler`, so a report may set its own message or add fields such as pagination. The two
 * purchase reports call no service and answer with fixed empty results.
 */
import type { Request } from 'express';
import { type FailureResponse, HttpError } from '../../lib/errors.ts';
import { readScope } from '../../services/reports/reportScope.ts';
import { getSellingReport } from '../../services/reports/sellingReport.ts';
import { getSoldProducts } from '../../services/reports/soldProducts.ts';
import {
  getCriticalStockLevels,
  getStockSummaryByLocation,
  getZeroQuantityAlerts,
} from '../../services/reports/stockReports.ts';
import { getSupplierSupplyAnalysis } from '../../services/reports/supplierReport.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import type { HandlerResponse } from '../handler.ts';
import { retrieveHandler } from './retrieveHandler.ts';

/**
 * May return a plain object as well as a promise, which lets the purchase reports answer directly.
 * The async wrapper in `reportHandler` turns both, and anything thrown, into the promise that
 * `retrieveHandler` expects.
 */
type Work = (
  companyId: number,
  request: Request,
) => Promise<Partial<HandlerResponse>> | Partial<HandlerResponse>;

/** Handler for a report on the user's company. `company_id` is required in the query, but its value is ignored. */
const reportHandler = (name: string, work: Work, textOverrides?: Partial<FailureResponse>) =>
  retrieveHandler(
    name,
    async request => {
      // An empty value counts as missing too. The check comes before `work`, so a refused request
      // runs no report.
      if (!request.query.company_id) throw new HttpError(400, 'Company ID is required');
      // The company comes from the user and not from the query, which keeps a caller from reading
      // another company's report by changing the parameter.
      return work(request.user.company_id, request);
    },
    textOverrides,
  );

/**
 * Starts in lower case because callers put the subject and verb in front, as in "Purchase reports
 * are".
 */
const NO_PURCHASES = 'not available because purchase orders are no longer tracked in the POS-only workflow.';

/**
 * `getSellingReport` hands over the service's result as the response itself, so its fields land at
 * the top level, while the other services' results are placed under `data`. The purchase report
 * echoes the requested page and limit, with 1 and 10 when they are missing, unreadable or 0, so
 * clients get the usual paging fields beside zero totals.
 */
export const ReportController = {
  getSellingReport: reportHandler('selling report', (companyId, { query }) =>
    getSellingReport(companyId, readScope(query), query),
  ),

  getSoldProducts: reportHandler('sold products', async (companyId, { query }) => ({
    data: await getSoldProducts(companyId, readScope(query), query),
  })),

  getCriticalStockLevels: reportHandler('critical stock levels', async (companyId, { query }) => ({
    data: await getCriticalStockLevels(companyId, readScope(query).locationIds),
  })),

  getStockSummaryByLocation: reportHandler('stock summary', async companyId => ({
    message: 'Stock summary by location retrieved successfully',
    data: await getStockSummaryByLocation(companyId),
  })),

  getZeroQuantityAlerts: reportHandler('zero quantity alerts', async (companyId, { query }) => ({
    data: await getZeroQuantityAlerts(companyId, readScope(query).locationIds),
  })),

  getSupplierSupplyAnalysis: reportHandler(
    'supplier supply analysis',
    async (companyId, { query }) => {
      const data = await getSupplierSupplyAnalysis(companyId, readScope(query).locationIds);
      // Without a message here, the default "retrieved successfully" applies. An empty result is
      // still a success and differs just in its text.
      if (data.length > 0) return { data };
      return { message: 'No supplier supply data found for the selected filters.', data };
    },
    { log: 'Error fetching supplier supply analysis:' },
  ),

  getProductPurchaseAnalysis: reportHandler('product purchase analysis', () => ({
    message: `Product purchase analysis is ${NO_PURCHASES}`,
    data: [],
  })),

  getPurchaseReport: reportHandler('purchase report', (_companyId, { query: { page, limit } }) => ({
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
