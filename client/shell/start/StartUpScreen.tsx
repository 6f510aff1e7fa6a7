/*
 * Shows how the connection check is going: a spinner with a progress bar, or, once the state is
 * `failed`, an alert with a retry and a way out. Everything it shows about the connection comes
 * from the result of `useServerReadiness`, whose `retry` begins a new round of polling.
 */
import { CircleAlert, LoaderCircle } from 'lucide-react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { apiConfig, hasJoinedAnotherServer, resetToFrontOnlyMode } from './device.ts';
import type { useServerReadiness } from './serverReadiness.ts';
import './startUpScreen.css';

/** Progress of the connection to the server, shown instead of the screens until it responds. */
export function StartUpScreen({
  state,
  progress,
  status,
  mode,
  retry,
}: ReturnType<typeof useServerReadiness>) {
  const { t } = useTexts();
  const isNetwork = mode === 'network_worker';
  const reset = () => {
    // The stored role has to change before the navigation: `location.assign` loads the page anew,
    // and only then is `apiConfig` worked out again. If storage refuses the write, this throws and
    // the page stays where it is.
    resetToFrontOnlyMode();
    location.assign(isNetwork ? '/work-network?scan=1' : '/');
  };
  if (state === 'failed') {
    return (
      <main className="start-up empty bad" role="alert">
        <CircleAlert aria-hidden className="large" />
        <h1>{t(isNetwork ? 'startUp.noNetwork' : 'startUp.noServer')}</h1>
        <p className="note">{t(status)}</p>
        <Button kind="primary" onClick={retry}>
          {t('startUp.retry')}
        </Button>
        <Button onClick={reset}>{t(isNetwork ? 'startUp.scan' : 'startUp.goHome')}</Button>
        {!isNetwork && hasJoinedAnotherServer() && (
          <p className="note">{t('startUp.goHomeNote', { address: apiConfig.apiBaseUrl })}</p>
        )}
      </main>
    );
  }
  return (
    <main className="start-up empty">
      <LoaderCircle aria-hidden className="large spinner" />
      <h1>{t('startUp.title')}</h1>
      <p className="note" role="status">
        {t(status)}
      </p>
      <progress max={100} value={progress} aria-label={t('startUp.title')} />
      <p className="note" aria-hidden>
        {progress}%
      </p>
    </main>
  );
}
