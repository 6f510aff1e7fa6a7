import type { ActivityAction, ActivitySubject } from '../../../../server/services/activityService.ts';

/** What the activity log tells. */
const activities: Record<ActivityAction | ActivitySubject, string> = {
  create: 'create',
  update: 'update',
  delete: 'delete',
  view: 'view',
  user: 'user',
  company: 'company',
  product: 'product',
  category: 'category',
  client: 'client',
  supplier: 'supplier',
  location: 'location',
  payment_method: 'payment method',
  pos_terminal: 'POS terminal',
  pos_sale: 'sale',
  file: 'file',
  forecast: 'demand forecast',
  forecast_product: 'forecast of a product',
  price_optimization: 'price analysis',
  price_optimization_product: 'price analysis of a product',
  cross_sell: 'cross-sell analysis',
  cross_sell_product: 'cross-sell analysis of a product',
  product_performance: 'performance analysis',
  slow_moving: 'slow-moving stock analysis',
  stockout_impact: 'stock-out analysis',
  dashboard: 'dashboard',
  dashboard_activities: 'recent movements',
  dashboard_distribution: 'products by category',
  dashboard_supplier: 'share of the suppliers',
  report_critical_stock: 'critical stock report',
  report_stock_summary: 'stock summary',
  report_zero_quantity: 'zero quantity report',
  report_supplier_supply: 'supplier report',
  report_product_purchase: 'report of products bought',
  report_selling: 'selling report',
  report_purchase: 'purchase report',
};

/** The server's other words are English. Its descriptions of permissions leave out which others a task needs. */
export const serverWords: Record<string, string> = {
  ...activities,
  'Terminal list, login, and terminal management.':
    'Terminal list, login, and terminal management. Creating them also requires viewing Locations and Payment methods.',
  'Quote creation, editing, and conversion to POS sales.':
    'Quote creation, editing, and conversion to POS sales. Creating them also requires viewing Clients and Products.',
  'Open, close, edit, and inspect operational cash cycles per POS terminal.':
    'Open, close, edit, and inspect operational cash cycles per POS terminal. This also requires viewing POS terminals.',
  'Movement listing, creation, and inventory checks.':
    'Movement listing, creation, and inventory checks. Creating them also requires viewing Products and Locations.',
  'Permission to create adjustment-only stock movements.':
    'Permission to create adjustment-only stock movements. This also requires viewing Stock movements, Products and Locations.',
};
