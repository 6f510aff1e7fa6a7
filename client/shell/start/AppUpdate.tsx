import { lazy, Suspense, useEffect, useState } from 'react';
import { type AppVersionStatus, fetchAppVersionStatus } from './appVersion.ts';

// Nothing stands around this dialog: if its code did not arrive, all that is shown would go with it.
const AppUpdateDialog = lazy(() => import('./AppUpdateDialog.tsx').catch(() => ({ default: () => <></> })));

/** Looks once for a newer version. Nobody is told when that cannot be found out. */
export function AppUpdate() {
  const [status, setStatus] = useState<AppVersionStatus>();
  useEffect(() => {
    fetchAppVersionStatus().then(setStatus);
  }, []);
  if (!status?.updateRequired && !status?.updateAvailable) return null;
  return (
    <Suspense>
      <AppUpdateDialog status={status} onDismiss={() => setStatus(undefined)} />
    </Suspense>
  );
}
