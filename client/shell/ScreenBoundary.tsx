import { useMutation } from '@tanstack/react-query';
import { Component, type ReactNode, Suspense } from 'react';
import { ScreenLoadingFallback } from './ScreenLoadingFallback.tsx';
import { probeServerHealth } from './start/serverReadiness.ts';
import { useTexts } from './texts/useTexts.ts';
import { Failure } from './ui/Signs.tsx';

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

/** Offers to reload: after an update of the server, the files have new names, which only a new page knows. */
function ScreenFailure() {
  const { t } = useTexts();
  const retry = useMutation({
    // Without a running server, the reload would leave an empty page.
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
