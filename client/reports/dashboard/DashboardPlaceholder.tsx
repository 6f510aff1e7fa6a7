import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { type FailedQuery, LoadingOrFailureCard, Notice } from '../../shell/ui/Signs.tsx';
import { useShopTimeFormat } from './useShopTimeFormat.ts';

/** Loading or error state of the dashboard until the first figures arrive. */
export function DashboardPlaceholder({ reading }: { reading: FailedQuery }) {
  const { t } = useTexts();
  return (
    <section className="card">
      <header className="card-head">
        <h1 className="title">{t('dashboard.title')}</h1>
      </header>
      <LoadingOrFailureCard of={reading} />
    </section>
  );
}

/** Notice that the last refresh failed, with the time of the figures. */
export function OutdatedFiguresNotice({ reading, since }: { reading: FailedQuery; since: string }) {
  const { t } = useTexts();
  const { writeTime } = useShopTimeFormat();
  return (
    <Notice tone="bad">
      <span>
        {t('dashboard.failedToLoad')} {t('dashboard.shownFrom', { time: writeTime(since) })}
      </span>
      <Button isBusy={reading.isFetching} onClick={() => reading.refetch()}>
        {t('controls.retry')}
      </Button>
    </Notice>
  );
}
