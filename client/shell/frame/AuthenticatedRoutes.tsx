import { type ComponentType, lazy, Suspense, useEffect } from 'react';
import { Navigate, Outlet, Route, Routes } from 'react-router';
import { getFirstAccessiblePath, MENU, usePermissions } from '../permissions.ts';
import { ScreenLoadingFallback } from '../ScreenLoadingFallback.tsx';
import { logout, useSession } from '../session.ts';
import { AppLayout } from './AppLayout.tsx';
import { LaterScreen } from './LaterScreen.tsx';

const PosSaleScreen = lazy(() => import('../../pos/PosSaleScreen.tsx'));

/** The screens that are there. Each loads its code when it is first shown. */
const SCREENS: Record<string, ComponentType> = {
  '/pos-terminals': lazy(() => import('../../operations/PosTerminalsScreen.tsx')),
  '/payment-methods': lazy(() => import('../../operations/PaymentMethodsScreen.tsx')),
  '/products': lazy(() => import('../../catalog/ProductsScreen.tsx')),
  '/clients': lazy(async () => ({
    default: (await import('../../catalog/ContactsScreen.tsx')).ClientsScreen,
  })),
  '/suppliers': lazy(async () => ({
    default: (await import('../../catalog/ContactsScreen.tsx')).SuppliersScreen,
  })),
  '/categories': lazy(() => import('../../catalog/CategoriesScreen.tsx')),
  '/locations': lazy(() => import('../../catalog/LocationsScreen.tsx')),
  '/stock-movements': lazy(() => import('../../catalog/StockMovementsScreen.tsx')),
};

/** Screens without an entry in the menu. */
const OTHERS: readonly [path: string, resource: string][] = [
  ['/manage-connections', 'settings.additionalSettings'],
  ['/activities', 'activities'],
  ['/profile', 'profile'],
  ['/ai-reports/*', 'aiReports'],
  ['/reports/*', 'reports'],
];

const INSIDE = [...MENU.flat().map(({ path, resource }) => [path, resource] as const), ...OTHERS];

export default function AuthenticatedRoutes() {
  return (
    <Routes>
      <Route element={<Guard resource="posOrders" />}>
        <Route path="/pos-sale/:terminalId" element={<PosSaleScreen />} />
      </Route>
      <Route element={<Guard resource="posOrders" action="update" />}>
        <Route path="/pos-orders/edit/:id" element={<LaterScreen />} />
      </Route>
      <Route element={<AppLayout />}>
        {INSIDE.map(([path, resource]) => {
          const Screen = SCREENS[path] ?? LaterScreen;
          return (
            <Route key={path} element={<Guard resource={resource} />}>
              <Route path={path} element={<Screen />} />
            </Route>
          );
        })}
        <Route path="*" element={<FallbackRedirect />} />
      </Route>
    </Routes>
  );
}

/** Shows a screen to those who may read it, and leads the others to one that they may. */
function Guard({ resource, action = 'read' }: { resource: string; action?: string }) {
  const { hasPermission } = usePermissions();
  if (!hasPermission(resource, action)) return <FallbackRedirect />;
  return (
    <Suspense fallback={<ScreenLoadingFallback />}>
      <Outlet />
    </Suspense>
  );
}

function FallbackRedirect() {
  const user = useSession()?.user;
  const path = user && getFirstAccessiblePath(user);
  useEffect(() => {
    if (user && !path) logout();
  }, [user, path]);
  return path ? <Navigate to={path} /> : null;
}
