/*
 * Maps each path inside the page frame to a lazily loaded component and an optional icon. The
 * helper wraps a dynamic import in React's lazy, so a module is fetched when its screen is first
 * rendered, not when this table is built. Since lazy expects a default export, the client and
 * supplier screens, two named exports of one module, are first repackaged as one. The wrappers are
 * created once, at module load, which keeps each component's identity stable between renders.
 * TitleBarMenu looks up its icons here by path and shows Package for an entry without one.
 */
import {
  ArrowLeftRight,
  Brain,
  Cable,
  ChartColumn,
  CreditCard,
  FileText,
  HandCoins,
  LayoutDashboard,
  Lock,
  type LucideIcon,
  MapPin,
  MonitorSmartphone,
  Package,
  ReceiptText,
  Ruler,
  Settings,
  Shapes,
  ShieldCheck,
  Truck,
  UserCog,
  Users,
  Wallet,
  Warehouse,
} from 'lucide-react';
import { type ComponentType, lazy } from 'react';

/** A lazy screen, with its icon in the menu. */
const screen = (load: () => Promise<{ default: ComponentType }>, icon?: LucideIcon) => ({
  Screen: lazy(load),
  icon,
});
/**
 * Created once, ahead of the table, because two paths use it: '/organization-settings' takes it as
 * it stands, and '/organization-settings/gestionar-conexiones' takes a spread copy with Cable in
 * place of Settings. Both entries hold the same Screen, so React sees one component type under
 * either path. Two calls of the helper would give two types, and a move between the paths would
 * then unmount one screen and mount the other, losing its local state, even at the same place in
 * the tree. In the copy, `icon` has to follow the spread, since the later property wins.
 */
const settings = screen(() => import('../settings/OrganizationSettingsScreen.tsx'), Settings);

/** The screens inside the page frame, by path. */
export const SCREENS: Record<string, ReturnType<typeof screen>> = {
  '/dashboard': screen(() => import('../reports/dashboard/DashboardScreen.tsx'), LayoutDashboard),
  '/pos-terminals': screen(() => import('../operations/PosTerminalsScreen.tsx'), MonitorSmartphone),
  '/pos-orders': screen(() => import('../pos/history/PosOrdersScreen.tsx'), ReceiptText),
  '/credit-accounts': screen(() => import('../pos/credit/CreditAccountsScreen.tsx'), HandCoins),
  '/quotations': screen(() => import('../operations/quotations/QuotationsScreen.tsx'), FileText),
  '/payment-methods': screen(() => import('../operations/PaymentMethodsScreen.tsx'), CreditCard),
  '/products': screen(() => import('../catalog/products/ProductsScreen.tsx'), Package),
  '/measurement-units': screen(() => import('../catalog/units/MeasurementUnitsScreen.tsx'), Ruler),
  '/clients': screen(
    async () => ({ default: (await import('../catalog/ContactsScreen.tsx')).ClientsScreen }),
    Users,
  ),
  '/suppliers': screen(
    async () => ({ default: (await import('../catalog/ContactsScreen.tsx')).SuppliersScreen }),
    Truck,
  ),
  '/categories': screen(() => import('../catalog/CategoriesScreen.tsx'), Shapes),
  '/locations': screen(() => import('../catalog/LocationsScreen.tsx'), MapPin),
  '/users': screen(() => import('../access/UsersScreen.tsx'), UserCog),
  '/roles': screen(() => import('../access/RolesScreen.tsx'), ShieldCheck),
  '/profile': screen(() => import('../access/ProfileScreen.tsx')),
  '/activities': screen(() => import('../access/ActivitiesScreen.tsx')),
  '/operational-cash': screen(() => import('../operations/cash/OperationalCashScreen.tsx'), Wallet),
  '/ai-reports': screen(() => import('../reports/analyses/AiReportsHubScreen.tsx'), Brain),
  '/ai-reports/demand-forecasting': screen(() => import('../reports/analyses/DemandForecastingScreen.tsx')),
  '/ai-reports/stock-out-impact': screen(() => import('../reports/analyses/StockOutImpactScreen.tsx')),
  '/ai-reports/price-optimization': screen(() => import('../reports/analyses/PriceOptimizationScreen.tsx')),
  '/ai-reports/product-performance': screen(() => import('../reports/analyses/ProductPerformanceScreen.tsx')),
  '/ai-reports/slow-moving-inventory': screen(
    () => import('../reports/analyses/SlowMovingInventoryScreen.tsx'),
  ),
  '/ai-reports/cross-sell-bundles': screen(() => import('../reports/analyses/CrossSellBundlesScreen.tsx')),
  '/reports': screen(() => import('../reports/ReportsHubScreen.tsx'), ChartColumn),
  '/reports/selling-report': screen(() => import('../reports/selling/SellingReportScreen.tsx')),
  '/reports/selling-report/chart': screen(() => import('../reports/selling/SellingReportChartScreen.tsx')),
  '/reports/critical-stock-levels': screen(() => import('../reports/stock/CriticalStockLevelsScreen.tsx')),
  '/reports/critical-stock-levels/chart': screen(
    () => import('../reports/stock/CriticalStockLevelsChartScreen.tsx'),
  ),
  '/reports/zero-quantity-alerts': screen(() => import('../reports/stock/ZeroQuantityAlertsScreen.tsx')),
  '/reports/zero-quantity-alerts/chart': screen(
    () => import('../reports/stock/ZeroQuantityAlertsChartScreen.tsx'),
  ),
  '/reports/supplier-supply-analysis': screen(
    () => import('../reports/suppliers/SupplierSupplyAnalysisScreen.tsx'),
  ),
  '/reports/supplier-supply-analysis/chart': screen(
    () => import('../reports/suppliers/SupplierSupplyAnalysisChartScreen.tsx'),
  ),
  '/stock-movements': screen(() => import('../catalog/movements/StockMovementsScreen.tsx'), ArrowLeftRight),
  '/reserved_quantity': screen(() => import('../catalog/stock/ReservedQuantityScreen.tsx'), Lock),
  '/inventory-overview': screen(() => import('../catalog/stock/InventoryOverviewScreen.tsx'), Warehouse),
  '/organization-settings': settings,
  '/organization-settings/gestionar-conexiones': { ...settings, icon: Cable },
  '/manage-connections': screen(() => import('../settings/scales/WeightDeviceConnectionsScreen.tsx')),
};
