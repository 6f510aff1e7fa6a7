import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { type FailedReading, Notice, UnreadCard } from '../../shell/ui/Signs.tsx';
import { useClock } from './useClock.ts';

/** Stands in the place of the dashboard until there are figures. */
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

/** Says that the figures are old, and how old. */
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
