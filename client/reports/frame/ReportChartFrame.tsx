import { ArrowLeft, ChartColumn, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { Reading } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Figure } from '../../shell/ui/Figures.tsx';
import { Empty, Failure, Skeleton } from '../../shell/ui/Signs.tsx';
import { type BarKind, type Named, ReportBars } from './ReportBars.tsx';
import '../../shell/ui/lists.css';
import '../reports.css';

interface ReportChartFrameProps<Entry> {
  title: string;
  /** Its table. */
  table: string;
  tools: ReactNode;
  query: Reading<unknown>;
  sums: readonly Figure[];
  heading: string;
  note?: string | undefined;
  entries: readonly Entry[];
  bars: readonly BarKind<Entry>[];
  longestName?: number;
  write: (value: number) => string;
  tipOf: (entry: Entry) => ReactNode;
  empty: { icon: LucideIcon; title: string; note: string };
}

/** The chart of a report: its sums, and a bar for each of the largest entries. */
export function ReportChartFrame<Entry extends Named>(props: ReportChartFrameProps<Entry>) {
  const { title, table, tools, query } = props;
  const { t } = useTexts();
  return (
    <section className="card" aria-busy={query.isPending || query.isPlaceholderData}>
      <div className="list-head beside">
        <div className="with-sign">
          <Link className="button quiet only-icon" to={table} aria-label={t('reports.back')}>
            <ArrowLeft aria-hidden />
          </Link>
          <ChartColumn aria-hidden />
          <h1 className="title">
            {title}&nbsp;- {t('reports.viewChart')}
          </h1>
        </div>
        <div className="tools">{tools}</div>
      </div>
      {query.data ? (
        <Chart {...props} />
      ) : query.error ? (
        <Failure of={query} />
      ) : (
        <div className="chart">
          <span className="unseen">{t('common.loading')}</span>
          <Skeleton width="100%" />
          <Skeleton width="60%" />
        </div>
      )}
    </section>
  );
}

function Chart<Entry extends Named>(props: ReportChartFrameProps<Entry>) {
  const { sums, heading, note, entries, bars, longestName = 15, write, tipOf, empty } = props;
  if (entries.length === 0) {
    return (
      <Empty icon={empty.icon} title={empty.title}>
        {empty.note}
      </Empty>
    );
  }
  return (
    <>
      <dl className="figures sums">
        {sums.map(({ label, value, note }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
            {note && <dd>{note}</dd>}
          </div>
        ))}
      </dl>
      <header className="chart-head">
        <div>
          <h2>{heading}</h2>
          {note && <p className="note">{note}</p>}
        </div>
        <ul className="legend note">
          {bars.map(({ name, tone }) => (
            <li key={name} className={tone}>
              {name}
            </li>
          ))}
        </ul>
      </header>
      <ReportBars {...{ label: heading, entries, bars, longestName, write, tipOf }} />
    </>
  );
}
