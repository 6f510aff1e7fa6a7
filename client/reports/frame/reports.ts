import { ArrowLeftRight, Package, ShoppingCart, TriangleAlert } from 'lucide-react';

/** Icon and texts of each report, under the last part of its path. `hubNote` is its description in the hub. */
export const REPORTS = {
  'selling-report': {
    icon: ShoppingCart,
    title: 'reports.sellingReport',
    hubNote: 'reports.sellingReportDesc',
    note: 'reports.sellingReportDesc',
    empty: 'reports.noSalesDataFound',
    emptyNote: 'reports.noSalesDataDesc',
  },
  'critical-stock-levels': {
    icon: Package,
    title: 'reports.criticalStockLevels',
    hubNote: 'reports.criticalStockItemsDesc',
    note: 'reports.criticalStockDesc',
    empty: 'reports.noCriticalStockFound',
    emptyNote: 'reports.noCriticalStockDesc',
  },
  'zero-quantity-alerts': {
    icon: TriangleAlert,
    title: 'reports.zeroQuantityAlerts',
    hubNote: 'reports.zeroQuantityItemsDesc',
    note: 'reports.zeroQuantityDesc',
    empty: 'reports.noZeroQuantityFound',
    emptyNote: 'reports.noZeroQuantityDesc',
  },
  'supplier-supply-analysis': {
    icon: ArrowLeftRight,
    title: 'reports.supplierSupplyAnalysis',
    hubNote: 'reports.supplierDetailsDesc',
    note: 'reports.supplierSupplyDesc',
    empty: 'reports.noSupplierDataFound',
    emptyNote: 'reports.noSupplierDataDesc',
  },
} as const;

export type ReportName = keyof typeof REPORTS;
