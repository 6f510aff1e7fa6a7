import { Router } from 'express';
import { ReportController } from '../../controllers/reports/reportController.ts';
import { look } from './look.ts';

const read = (entityType: string) => look('reports', `report_${entityType}`);

export const reportRoutes = Router()
  .get('/critical-stock-levels', read('critical_stock'), ReportController.getCriticalStockLevels)
  .get('/stock-summary', read('stock_summary'), ReportController.getStockSummaryByLocation)
  .get('/zero-quantity-alerts', read('zero_quantity'), ReportController.getZeroQuantityAlerts)
  .get('/supplier-supply-analysis', read('supplier_supply'), ReportController.getSupplierSupplyAnalysis)
  .get('/product-purchase-analysis', read('product_purchase'), ReportController.getProductPurchaseAnalysis)
  .get('/selling-report', read('selling'), ReportController.getSellingReport)
  .get('/purchase-report', read('purchase'), ReportController.getPurchaseReport);
