import { Router } from 'express';
import { ReportController } from '../../controllers/reports/reportController.ts';
import type { ActivitySubject } from '../../services/activityService.ts';
import { look } from './look.ts';

const read = (entityType: ActivitySubject) => look('reports', entityType);

export const reportRoutes = Router()
  .get('/critical-stock-levels', read('report_critical_stock'), ReportController.getCriticalStockLevels)
  .get('/stock-summary', read('report_stock_summary'), ReportController.getStockSummaryByLocation)
  .get('/zero-quantity-alerts', read('report_zero_quantity'), ReportController.getZeroQuantityAlerts)
  .get(
    '/supplier-supply-analysis',
    read('report_supplier_supply'),
    ReportController.getSupplierSupplyAnalysis,
  )
  .get(
    '/product-purchase-analysis',
    read('report_product_purchase'),
    ReportController.getProductPurchaseAnalysis,
  )
  .get('/selling-report', read('report_selling'), ReportController.getSellingReport)
  .get('/purchase-report', read('report_purchase'), ReportController.getPurchaseReport);
