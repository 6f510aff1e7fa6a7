import { ArrowLeft, ChartColumn, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { isAnswered, type QueryState } from '../../shell/records/lists.ts';
import type { TextKey } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Empty, Failure, Skeleton } from '../../shell/ui/Signs.tsx';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { ReportBars, type ReportBarsProps } from './ReportBars.tsx';
import { REPORTS, type ReportName } from './reports.ts';
import '../../shell/ui/cardHead.css';
import '../../shell/ui/figures.css';
import '../reports.css';

interface ReportChartFrameProps<Row> extends ReportBarsProps<Row> {
  name: ReportName;
  /** Icon of the empty state. */
  icon: LucideIcon;
  tools: ReactNode;
  query: QueryState<unknown>;
  /** Totals of all rows. The value selects the singular or plural of the note. */
  sums: readonly (readonly [label: TextKey, value: number | string, note?: TextKey])[];
  heading: TextKey;
  note?: string;
}

/** Chart of a report: totals, and bars for its entries. */
export function ReportChartFrame<Row>(props: ReportChartFrameProps<Row>) {
  const { name, tools, query, entries } = props;
  const { t } = useTexts();
  return (
    <section className="card" aria-busy={query.isPending || query.isPlaceholderData}>
      <div className="list-head beside">
        <div className="with-sign">
          <Link className="button quiet only-icon" to={`/reports/${name}`} aria-label={t('reports.back')}>
            <ArrowLeft aria-hidden />
          </Link>
          <ChartColumn aria-hidden />
          <h1 className="title">
            {t(REPORTS[name].title)}&nbsp;- {t('reports.viewChart')}
          </h1>
        </div>
        <div className="tools">{tools}</div>
      </div>
      {/* Sums of the previous filters would be taken for those of the selected ones. */}
      {(entries.length > 0 && !query.isPlaceholderData) || isAnswered(query) ? (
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

function Chart<Row>({ name, icon, sums, heading, note, ...chart }: ReportChartFrameProps<Row>) {
  const { t } = useTexts();
  if (chart.entries.length === 0) {
    return (
      <Empty icon={icon} title={t(REPORTS[name].empty)}>
        {t(REPORTS[name].emptyNote)}
      </Empty>
    );
  }
  return (
    <>
      <dl className="figures sums">
        {sums.map(([label, value, note]) => (
          <div key={label}>
            <dt>{t(label)}</dt>
            <dd>{typeof value === 'number' ? formatNumber(value) : value}</dd>
            {note && <dd>{t(note, { count: value })}</dd>}
          </div>
        ))}
      </dl>
      <header className="chart-head">
        <div>
          <h2>{t(heading)}</h2>
          {note && <p className="note">{note}</p>}
        </div>
        <ul className="legend note">
          {chart.bars.map(({ name, tone }) => (
            <li key={name} className={tone}>
              {t(name)}
            </li>
          ))}
        </ul>
      </header>
      <ReportBars label={t(heading)} {...chart} />
    </>
  );
}
