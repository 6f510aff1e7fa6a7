import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { type FailedReading, Notice, UnreadCard } from '../../shell/ui/Signs.tsx';
import { useClock } from './useClock.ts';

/** Loading or error state of the dashboard until the first figures arrive. */
export function FirstReading({ reading }: { reading: FailedReading }) {
  const { t } = useTexts();
  return (
    <section className="card">
      <header className="card-head">
        <h1 className="title">{t('dashboard.title')}</h1>
      </header>
      <UnreadCard of={reading} />
    </section>
  );
}

/** Notice that the last refresh failed, with the time of the figures. */
export function OldFigures({ reading, since }: { reading: FailedReading; since: string }) {
  const { t } = useTexts();
  const { writeTime } = useClock();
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
