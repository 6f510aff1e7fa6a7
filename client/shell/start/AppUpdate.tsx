import { lazy, Suspense, useEffect, useState } from 'react';
import { type AppVersionStatus, fetchAppVersionStatus } from './appVersion.ts';

// No error boundary surrounds this dialog: a failed import would remove the whole page.
const AppUpdateDialog = lazy(() => import('./AppUpdateDialog.tsx').catch(() => ({ default: () => <></> })));

/** Looks for a newer version at the start, and again when the server is ready. Failures are not shown. */
export function AppUpdate({ isServerReady }: { isServerReady: boolean }) {
  const [status, setStatus] = useState<AppVersionStatus>();
  const [isDismissed, setDismissed] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a server that responds now may know more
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
