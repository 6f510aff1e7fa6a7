import { useEffect } from 'react';
import { Navigate, Outlet, Route, Routes } from 'react-router';
import { getFirstAccessiblePath, MENU, usePermissions } from '../permissions.ts';
import { logout, useSession } from '../session.ts';
import { AppLayout } from './AppLayout.tsx';
import { LaterScreen } from './LaterScreen.tsx';

/** Screens without an entry in the menu. */
const OTHERS: readonly [path: string, resource: string][] = [
  ['/manage-connections', 'settings.additionalSettings'],
  ['/activities', 'activities'],
  ['/profile', 'profile'],
  ['/ai-reports/*', 'aiReports'],
  ['/reports/*', 'reports'],
];

export default function AuthenticatedRoutes() {
  return (
    <Routes>
      <Route element={<Guard resource="posOrders" />}>
        <Route path="/pos-sale/:terminalId" element={<LaterScreen />} />
      </Route>
      <Route element={<Guard resource="posOrders" action="update" />}>
        <Route path="/pos-orders/edit/:id" element={<LaterScreen />} />
      </Route>
      <Route element={<AppLayout />}>
        {[...MENU.flat().map(({ path, resource }) => [path, resource] as const), ...OTHERS].map(
          ([path, resource]) => (
            <Route key={path} element={<Guard resource={resource} />}>
              <Route path={path} element={<LaterScreen />} />
            </Route>
          ),
        )}
        <Route path="*" element={<FallbackRedirect />} />
      </Route>
    </Routes>
  );
}

/** Shows a screen to those who may read it, and leads the others to one that they may. */
function Guard({ resource, action = 'read' }: { resource: string; action?: string }) {
  const { hasPermission } = usePermissions();
  return hasPermission(resource, action) ? <Outlet /> : <FallbackRedirect />;
}

function FallbackRedirect() {
  const user = useSession()?.user;
  const path = user && getFirstAccessiblePath(user);
  useEffect(() => {
    if (user && !path) logout();
  }, [user, path]);
  return path ? <Navigate to={path} /> : null;
}
