import { lazy, useEffect } from 'react';
import { Navigate, Outlet, Route, Routes } from 'react-router';
import { migrateRequests } from '../../pos/account/migrateAccounts.ts';
import { ScreenBoundary } from '../../shell/ScreenBoundary.tsx';
import { usePermissions } from '../../shell/session/permissions.ts';
import { logout, useSession } from '../../shell/session/session.ts';
import { getFirstAccessiblePath, resourceOf } from '../menu.ts';
import { SCREENS } from '../screens.ts';
import { AppLayout } from './AppLayout.tsx';

const PosSaleScreen = lazy(() => import('../../pos/counter/PosSaleScreen.tsx'));
const EditPosSaleScreen = lazy(() => import('../../pos/account/EditPosSaleScreen.tsx'));

export default function AuthenticatedRoutes() {
  // Also runs when a new sign-in shows the hidden page again.
  useEffect(migrateRequests, []);
  return (
    <Routes>
      <Route element={<ProtectedRoute resource="posOrders" />}>
        <Route path="/pos-sale/:terminalId" element={<PosSaleScreen />} />
      </Route>
      <Route element={<ProtectedRoute resource="posOrders" action="update" />}>
        <Route path="/pos-orders/edit/:id" element={<EditPosSaleScreen />} />
      </Route>
      <Route element={<AppLayout />}>
        {Object.entries(SCREENS).map(([path, { Screen }]) => (
          <Route
            key={path}
            element={<ProtectedRoute key={screenKeyOf(Screen)} resource={resourceOf(path)} />}
          >
            <Route path={path} element={<Screen />} />
          </Route>
        ))}
        <Route path="*" element={<FallbackRedirect />} />
      </Route>
    </Routes>
  );
}

/** React key of a screen. A screen with two paths has one key, so it keeps its state on the way between them. */
const screenKeyOf = (screen: unknown) => Object.values(SCREENS).findIndex(({ Screen }) => Screen === screen);

/** Shows a screen if the user has the permission, and otherwise redirects to the landing page. */
function ProtectedRoute({ resource, action = 'read' }: { resource: string | undefined; action?: string }) {
  const { hasPermission } = usePermissions();
  if (!resource || !hasPermission(resource, action)) return <FallbackRedirect />;
  return (
    <ScreenBoundary>
      <Outlet />
    </ScreenBoundary>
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
