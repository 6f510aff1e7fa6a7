import { ChartColumn } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { LocationChoice } from '../frame/LocationChoice.tsx';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { ReportTip } from '../frame/ReportTip.tsx';
import { largestGroups, namesOf, sumOf } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.ts';
import type { CriticalStock } from './stockRows.ts';

const NAME = 'critical-stock-levels';
const MOST_PRODUCTS = 20;

type Rows = readonly CriticalStock[];
const reservedIn = (rows: Rows) => sumOf(rows, row => row.reserved_quantity);
const availableIn = (rows: Rows) => sumOf(rows, row => row.available_quantity);
const totalIn = (rows: Rows) => sumOf(rows, row => row.total_quantity);

/** How much of what runs out is reserved, and how much is left. */
export default function CriticalStockLevelsChartScreen() {
  const { t } = useTexts();
  const report = useLocationReport(NAME, `${NAME}-chart`, (rows: CriticalStock[]) => rows);
  const { data: rows = [] } = report.rows;
  const entries = largestGroups(rows, row => row.product?.name, reservedIn).slice(0, MOST_PRODUCTS);
  return (
    <ReportChartFrame
      title={t('reports.criticalStockLevels')}
      table={`/reports/${NAME}`}
      tools={<LocationChoice report={report} />}
      query={report.rows}
      sums={[
        { label: t('reports.reserved'), value: formatQuantity(reservedIn(rows)) },
        { label: t('reports.available'), value: formatQuantity(availableIn(rows)) },
        { label: t('reports.totalStock'), value: formatQuantity(totalIn(rows)) },
        {
          label: t('reports.status'),
          value: formatQuantity(rows.length),
          note: t('reports.criticalOrOut', { count: rows.length }),
        },
      ]}
      heading={t('reports.comparison')}
      entries={entries}
      bars={[
        { name: t('reports.reserved'), read: ({ rows }) => reservedIn(rows), tone: 'brand' },
        { name: t('reports.available'), read: ({ rows }) => availableIn(rows), tone: 'good' },
      ]}
      longestName={20}
      write={formatQuantity}
      tipOf={({ name, rows }) => (
        <ReportTip
          name={name}
          facts={[
            [t('reports.reserved'), formatQuantity(reservedIn(rows))],
            [t('reports.available'), formatQuantity(availableIn(rows))],
            [t('reports.totalStock'), formatQuantity(totalIn(rows))],
            [t('reports.location'), namesOf(rows, row => row.location?.name).join(', ')],
          ]}
        />
      )}
      empty={{
        icon: ChartColumn,
        title: t('reports.noCriticalStockFound'),
        note: t('reports.noCriticalStockDesc'),
      }}
    />
  );
}
