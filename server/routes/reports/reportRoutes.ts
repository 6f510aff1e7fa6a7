/*
 * Serves the stock, supplier, purchase and sales reports as read-only routes. Each request goes
 * through the chain from `viewReport`, which ends by queueing it as a long read, and then to the
 * controller.
 */
import { Router } from 'express';
import { ReportController } from '../../controllers/reports/reportController.ts';
import type { ActivitySubject } from '../../services/activityService.ts';
import { reportMiddleware } from './reportMiddleware.ts';

/**
 * Fixes the resource to 'reports', so one read permission opens all these routes, and only the log
 * subject differs.
 */
const viewReport = (entityType: ActivitySubject) => reportMiddleware('reports', entityType);

/**
 * The selling report and its product list share the subject 'report_selling', so the log counts
 * both as views of one report.
 */
export const reportRoutes = Router()
  .get('/critical-stock-levels', viewReport('report_critical_stock'), ReportController.getCriticalStockLevels)
  .get('/stock-summary', viewReport('report_stock_summary'), ReportController.getStockSummaryByLocation)
  .get('/zero-quantity-alerts', viewReport('report_zero_quantity'), ReportController.getZeroQuantityAlerts)
  .get(
    '/supplier-supply-analysis',
    viewReport('report_supplier_supply'),
    ReportController.getSupplierSupplyAnalysis,
  )
  .get(
    '/product-purchase-analysis',
    viewReport('report_product_purchase'),
    ReportController.getProductPurchaseAnalysis,
  )
  .get('/selling-report', viewReport('report_selling'), ReportController.getSellingReport)
  .get('/selling-report/products', viewReport('report_selling'), ReportController.getSoldProducts)
  .get('/purchase-report', viewReport('report_purchase'), ReportController.getPurchaseReport);
