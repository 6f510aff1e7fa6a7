import { ArrowLeftRight, Package, ShoppingCart, TriangleAlert } from 'lucide-react';

/** Each report under its address: what the hub promises of it, and what it says itself, also while it is empty. */
export const REPORTS = {
  'selling-report': {
    icon: ShoppingCart,
    title: 'reports.sellingReport',
    promise: 'reports.sellingReportDesc',
    note: 'reports.sellingReportDesc',
    empty: 'reports.noSalesDataFound',
    emptyNote: 'reports.noSalesDataDesc',
  },
  'critical-stock-levels': {
    icon: Package,
    title: 'reports.criticalStockLevels',
    promise: 'reports.criticalStockItemsDesc',
    note: 'reports.criticalStockDesc',
    empty: 'reports.noCriticalStockFound',
    emptyNote: 'reports.noCriticalStockDesc',
  },
  'zero-quantity-alerts': {
    icon: TriangleAlert,
    title: 'reports.zeroQuantityAlerts',
    promise: 'reports.zeroQuantityItemsDesc',
    note: 'reports.zeroQuantityDesc',
    empty: 'reports.noZeroQuantityFound',
    emptyNote: 'reports.noZeroQuantityDesc',
  },
  'supplier-supply-analysis': {
    icon: ArrowLeftRight,
    title: 'reports.supplierSupplyAnalysis',
    promise: 'reports.supplierDetailsDesc',
    note: 'reports.supplierSupplyDesc',
    empty: 'reports.noSupplierDataFound',
    emptyNote: 'reports.noSupplierDataDesc',
  },
} as const;

export type ReportName = keyof typeof REPORTS;
