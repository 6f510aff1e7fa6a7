/*
 * Shows which server this client talks to and lets the user test it on demand. The labels come
 * from getConnectionInfo as text keys that t translates, while a single mutation runs checkHealth
 * and holds its outcome. The status of that mutation drives the busy button and the badge beside
 * the address, and its callbacks raise the toast.
 */
import { useMutation } from '@tanstack/react-query';
import { Cable, CircleAlert, CircleCheck } from 'lucide-react';
import { toastService } from '../shell/notifications.ts';
import { getConnectionInfo } from '../shell/start/connection.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { ResponsiveButton } from '../shell/ui/ResponsiveButton.tsx';
import { Badge } from '../shell/ui/Signs.tsx';
import './settings.css';

/**
 * Longest wait for the health answer in milliseconds. After 8 seconds the request is aborted and
 * the test counts as failed.
 */
const HEALTH_TIMEOUT_MS = 8000;

/** Server that this device is connected to, with a connection test. */
export function DataSource() {
  const { t } = useTexts();
  const { modeLabel, serverLabel, machine, sourceLabel, databaseLabel, details, apiBaseUrl } =
    getConnectionInfo();
  // A mutation rather than a query, so nothing is requested until the button is pressed.
  const check = useMutation({
    mutationFn: () => checkHealth(apiBaseUrl),
    onSuccess: () => toastService.success(t('dataSource.verified'), t('dataSource.verifiedNote')),
    // Only the error's name picks the explanation. A timeout gives the "late" text; a refused
    // connection, or the plain Error that checkHealth throws for a 503, gives "away".
    onError: ({ name }) =>
      toastService.error(
        t('dataSource.failed'),
        // Older browsers report a timeout as AbortError.
        t(/^(Timeout|Abort)Error$/.test(name) ? 'dataSource.late' : 'dataSource.away'),
      ),
  });
  return (
    <section className="card data-source">
      <header className="form-head">
        <div>
          <h2>{t('dataSource.title')}</h2>
          <p className="note not-phone">{t(details)}</p>
        </div>
        <ResponsiveButton
          icon={Cable}
          label={t('dataSource.test')}
          isBusy={check.isPending}
          onClick={() => check.mutate()}
        >
          {t(check.isPending ? 'dataSource.testing' : 'dataSource.test')}
        </ResponsiveButton>
      </header>
      <dl className="card-body facts">
        <div>
          <dt className="note">{t('dataSource.server')}</dt>
          <dd className="strong">
            {apiBaseUrl || location.origin} <Health status={check.status} />
          </dd>
        </div>
        <div>
          <dt className="note">{t('dataSource.type')}</dt>
          <dd className="strong">
            {t(serverLabel, { machine })} <Badge>{t(modeLabel)}</Badge>
            <p className="note not-phone">{t(sourceLabel)}</p>
          </dd>
        </div>
        <div>
          <dt className="note">{t('dataSource.database')}</dt>
          <dd className="strong">{t(databaseLabel)}</dd>
        </div>
      </dl>
    </section>
  );
}

/**
 * Renders nothing while idle, so no verdict appears before the first test.
 */
function Health({ status }: { status: 'idle' | 'pending' | 'success' | 'error' }) {
  const { t } = useTexts();
  if (status === 'idle') return null;
  if (status === 'pending') return <Badge>{t('dataSource.testing')}</Badge>;
  const isOnline = status === 'success';
  const Icon = isOnline ? CircleCheck : CircleAlert;
  return (
    <Badge tone={isOnline ? 'good' : 'bad'}>
      <Icon aria-hidden className="small" />
      {t(isOnline ? 'dataSource.online' : 'dataSource.offline')}
    </Badge>
  );
}

async function checkHealth(server: string) {
  // no-store keeps the browser's HTTP cache from answering in place of the server. An empty base
  // address yields "/health" on the page's own origin, which matches the location.origin shown
  // above.
  const { ok, status } = await fetch(`${server}/health`, {
    cache: 'no-store',
    signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
  });
  // fetch resolves even for a 404 or 500, so without this throw such answers would be reported as
  // a success.
  if (!ok) throw new Error(`The server answered with ${status}`);
}
