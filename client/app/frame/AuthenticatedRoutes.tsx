import { lazy, useEffect } from 'react';
import { Navigate, Outlet, Route, Routes } from 'react-router';
import { LaterScreen } from '../../shell/LaterScreen.tsx';
import { ScreenPlace } from '../../shell/ScreenPlace.tsx';
import { usePermissions } from '../../shell/session/permissions.ts';
import { logout, useSession } from '../../shell/session/session.ts';
import { getFirstAccessiblePath, MENU } from '../menu.ts';
import { SCREENS } from '../screens.ts';
import { AppLayout } from './AppLayout.tsx';

const PosSaleScreen = lazy(() => import('../../pos/PosSaleScreen.tsx'));
const EditPosSaleScreen = lazy(() => import('../../pos/account/EditPosSaleScreen.tsx'));

/** Screens without an entry in the menu. */
const OTHERS: readonly [path: string, resource: string][] = [
  ['/manage-connections', 'settings.additionalSettings'],
  ['/activities', 'activities'],
  ['/profile', 'profile'],
  ['/ai-reports/demand-forecasting', 'aiReports'],
  ['/ai-reports/stock-out-impact', 'aiReports'],
  ['/ai-reports/price-optimization', 'aiReports'],
  ['/ai-reports/product-performance', 'aiReports'],
  ['/ai-reports/slow-moving-inventory', 'aiReports'],
  ['/ai-reports/cross-sell-bundles', 'aiReports'],
  ['/reports/selling-report', 'reports'],
  ['/reports/selling-report/chart', 'reports'],
  ['/reports/critical-stock-levels', 'reports'],
  ['/reports/critical-stock-levels/chart', 'reports'],
  ['/reports/zero-quantity-alerts', 'reports'],
  ['/reports/zero-quantity-alerts/chart', 'reports'],
  ['/reports/supplier-supply-analysis', 'reports'],
  ['/reports/supplier-supply-analysis/chart', 'reports'],
];

const INSIDE = [...MENU.flat().map(({ path, resource }) => [path, resource] as const), ...OTHERS];

export default function AuthenticatedRoutes() {
  return (
    <Routes>
      <Route element={<ProtectedRoute resource="posOrders" />}>
        <Route path="/pos-sale/:terminalId" element={<PosSaleScreen />} />
      </Route>
      <Route element={<ProtectedRoute resource="posOrders" action="update" />}>
        <Route path="/pos-orders/edit/:id" element={<EditPosSaleScreen />} />
      </Route>
      <Route element={<AppLayout />}>
        {INSIDE.map(([path, resource]) => {
          const Screen = SCREENS[path] ?? LaterScreen;
          return (
            <Route key={path} element={<ProtectedRoute key={path} resource={resource} />}>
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
function ProtectedRoute({ resource, action = 'read' }: { resource: string; action?: string }) {
  const { hasPermission } = usePermissions();
  if (!hasPermission(resource, action)) return <FallbackRedirect />;
  return (
    <ScreenPlace>
      <Outlet />
    </ScreenPlace>
  );
}

function FallbackRedirect() {
  const user = useSession()?.user;
  const path = user && getFirstAccessiblePath(user);
  useEffect(() => {
    if (user && !path) logout();
  }, [user, path]);
  return path ? <Navigate to={path} replace /> : null;
}
