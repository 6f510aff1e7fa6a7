import { type ComponentType, lazy } from 'react';

const OrganizationSettingsScreen = lazy(() => import('../settings/OrganizationSettingsScreen.tsx'));

/** The screens inside the frame that are there, by their address. Each loads its code when it is first shown. */
export const SCREENS: Record<string, ComponentType> = {
  '/dashboard': lazy(() => import('../reports/dashboard/DashboardScreen.tsx')),
  '/pos-terminals': lazy(() => import('../operations/PosTerminalsScreen.tsx')),
  '/pos-orders': lazy(() => import('../pos/history/PosOrdersScreen.tsx')),
  '/credit-accounts': lazy(() => import('../pos/credit/CreditAccountsScreen.tsx')),
  '/quotations': lazy(() => import('../operations/quotations/QuotationsScreen.tsx')),
  '/payment-methods': lazy(() => import('../operations/PaymentMethodsScreen.tsx')),
  '/products': lazy(() => import('../catalog/products/ProductsScreen.tsx')),
  '/measurement-units': lazy(() => import('../catalog/units/MeasurementUnitsScreen.tsx')),
  '/clients': lazy(async () => ({
    default: (await import('../catalog/ContactsScreen.tsx')).ClientsScreen,
  })),
  '/suppliers': lazy(async () => ({
    default: (await import('../catalog/ContactsScreen.tsx')).SuppliersScreen,
  })),
  '/categories': lazy(() => import('../catalog/CategoriesScreen.tsx')),
  '/locations': lazy(() => import('../catalog/LocationsScreen.tsx')),
  '/users': lazy(() => import('../access/UsersScreen.tsx')),
  '/roles': lazy(() => import('../access/RolesScreen.tsx')),
  '/profile': lazy(() => import('../access/ProfileScreen.tsx')),
  '/activities': lazy(() => import('../access/ActivitiesScreen.tsx')),
  '/operational-cash': lazy(() => import('../operations/cash/OperationalCashScreen.tsx')),
  '/ai-reports': lazy(() => import('../reports/analyses/AiReportsHubScreen.tsx')),
  '/ai-reports/demand-forecasting': lazy(() => import('../reports/analyses/DemandForecastingScreen.tsx')),
  '/ai-reports/stock-out-impact': lazy(() => import('../reports/analyses/StockOutImpactScreen.tsx')),
  '/ai-reports/price-optimization': lazy(() => import('../reports/analyses/PriceOptimizationScreen.tsx')),
  '/ai-reports/product-performance': lazy(() => import('../reports/analyses/ProductPerformanceScreen.tsx')),
  '/ai-reports/slow-moving-inventory': lazy(
    () => import('../reports/analyses/SlowMovingInventoryScreen.tsx'),
  ),
  '/ai-reports/cross-sell-bundles': lazy(() => import('../reports/analyses/CrossSellBundlesScreen.tsx')),
  '/reports': lazy(() => import('../reports/ReportsHubScreen.tsx')),
  '/reports/selling-report': lazy(() => import('../reports/selling/SellingReportScreen.tsx')),
  '/reports/selling-report/chart': lazy(() => import('../reports/selling/SellingReportChartScreen.tsx')),
  '/reports/critical-stock-levels': lazy(() => import('../reports/stock/CriticalStockLevelsScreen.tsx')),
  '/reports/critical-stock-levels/chart': lazy(
    () => import('../reports/stock/CriticalStockLevelsChartScreen.tsx'),
  ),
  '/reports/zero-quantity-alerts': lazy(() => import('../reports/stock/ZeroQuantityAlertsScreen.tsx')),
  '/reports/zero-quantity-alerts/chart': lazy(
    () => import('../reports/stock/ZeroQuantityAlertsChartScreen.tsx'),
  ),
  '/reports/supplier-supply-analysis': lazy(
    () => import('../reports/suppliers/SupplierSupplyAnalysisScreen.tsx'),
  ),
  '/reports/supplier-supply-analysis/chart': lazy(
    () => import('../reports/suppliers/SupplierSupplyAnalysisChartScreen.tsx'),
  ),
  '/stock-movements': lazy(() => import('../catalog/movements/StockMovementsScreen.tsx')),
  '/reserved_quantity': lazy(() => import('../catalog/stock/ReservedQuantityScreen.tsx')),
  '/inventory-overview': lazy(() => import('../catalog/stock/InventoryOverviewScreen.tsx')),
  '/organization-settings': OrganizationSettingsScreen,
  '/organization-settings/gestionar-conexiones': OrganizationSettingsScreen,
  '/manage-connections': lazy(() => import('../settings/scales/WeightDeviceConnectionsScreen.tsx')),
};
