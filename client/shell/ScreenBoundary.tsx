import { useMutation } from '@tanstack/react-query';
import { Component, type ReactNode, Suspense, useEffect, useState } from 'react';
import { ScreenLoadingFallback } from './ScreenLoadingFallback.tsx';
import { useIsSignedIn, useSession } from './session/session.ts';
import { probeServerHealth } from './start/serverReadiness.ts';
import { useTexts } from './texts/useTexts.ts';
import { Failure } from './ui/Signs.tsx';

const PAGE_TIMEOUT_MS = 5000;

/** Error boundary of a screen. Shows a spinner while the code loads, and an error when it cannot load or throws. */
export class ScreenBoundary extends Component<{ children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (this.state.hasFailed) return <ScreenFailure />;
    return <Suspense fallback={<ScreenLoadingFallback />}>{this.props.children}</Suspense>;
  }
}

/**
 * Reloads by itself after an update of the server: the files have new names, which only a new page knows. Otherwise it
 * offers to reload, also where the page of a suspended session may contain unsaved input.
 */
function ScreenFailure() {
  const { t } = useTexts();
  const session = useSession();
  const isSignedIn = useIsSignedIn();
  const [isChecking, setChecking] = useState(isSignedIn || !session);
  // biome-ignore lint/correctness/useExhaustiveDependencies: checks once
  useEffect(() => {
    if (isChecking)
      isPageOutdated().then(isOutdated => (isOutdated ? location.reload() : setChecking(false)));
  }, []);
  const retry = useMutation({
    // Without a running server, the reload would leave an empty page.
    mutationFn: async () => (await probeServerHealth()) && location.reload(),
  });
  if (isChecking) return <ScreenLoadingFallback />;
  return (
    <section className="card">
      <h1 className="unseen">{t('common.error')}</h1>
      <Failure
        of={{
          error: { message: t('common.unexpectedError') },
          isFetching: retry.isPending,
          refetch: retry.mutate,
        }}
      />
    </section>
  );
}

/** True if the server has other files by now than those of this page. */
async function isPageOutdated(): Promise<boolean> {
  const scripts = [...document.querySelectorAll('script[src^="/assets/"]')];
  try {
    const response = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(PAGE_TIMEOUT_MS) });
    const page = await response.text();
    return response.ok && scripts.some(script => !page.includes(`${script.getAttribute('src')}`));
  } catch {
    return false;
  }
}
