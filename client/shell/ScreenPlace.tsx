import { useMutation } from '@tanstack/react-query';
import { Component, type ReactNode, Suspense } from 'react';
import { ScreenLoadingFallback } from './ScreenLoadingFallback.tsx';
import { probeServerHealth } from './start/serverReadiness.ts';
import { useTexts } from './texts/useTexts.ts';
import { Failure } from './ui/Signs.tsx';

/** Holds a screen. While its code is on the way, and when it did not arrive or broke, it says so. */
export class ScreenPlace extends Component<{ children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (this.state.hasFailed) return <ScreenFailure />;
    return <Suspense fallback={<ScreenLoadingFallback />}>{this.props.children}</Suspense>;
  }
}

/** After an update of the server the code has other names, which only a new page knows. */
function ScreenFailure() {
  const { t } = useTexts();
  const retry = useMutation({
    // Without a server, a new page would be none at all.
    mutationFn: async () => (await probeServerHealth()) && location.reload(),
  });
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
