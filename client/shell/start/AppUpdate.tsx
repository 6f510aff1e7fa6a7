import { lazy, Suspense, useEffect, useState } from 'react';
import { type AppVersionStatus, fetchAppVersionStatus } from './appVersion.ts';

// Nothing stands around this dialog: if its code did not arrive, all that is shown would go with it.
const AppUpdateDialog = lazy(() => import('./AppUpdateDialog.tsx').catch(() => ({ default: () => <></> })));

/** Looks for a newer version, at the start and once the server answers. Nobody is told when it cannot be found out. */
export function AppUpdate({ isServerReady }: { isServerReady: boolean }) {
  const [status, setStatus] = useState<AppVersionStatus>();
  const [isDismissed, setDismissed] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a server that answers now may know more
  useEffect(() => {
    if (!status) fetchAppVersionStatus().then(found => found && setStatus(found));
  }, [isServerReady]);
  if (isDismissed || !(status?.updateRequired || status?.updateAvailable)) return null;
  return (
    <Suspense>
      <AppUpdateDialog status={status} onDismiss={() => setDismissed(true)} />
    </Suspense>
  );
}
