import { TriangleAlert } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { LocationChoice } from '../frame/LocationChoice.tsx';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { ReportTip } from '../frame/ReportTip.tsx';
import { countDifferent, largestGroups, namesOf, sumOf } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.ts';
import { missingRows, type StockRow } from './stockRows.ts';

const NAME = 'zero-quantity-alerts';

const countOf = (rows: readonly StockRow[]) => rows.length;
const reservedIn = (rows: readonly StockRow[]) => formatQuantity(sumOf(rows, row => row.reserved_quantity));
const totalIn = (rows: readonly StockRow[]) => formatQuantity(sumOf(rows, row => row.total_quantity));

/** How many products each location has none of. */
export default function ZeroQuantityAlertsChartScreen() {
  const { t } = useTexts();
  const report = useLocationReport(NAME, `${NAME}-chart`, missingRows);
  const { data: rows = [] } = report.rows;
  const locations = countDifferent(rows, row => row.location?.location_id);
  const average = Math.round(rows.length / (locations || 1));
  return (
    <ReportChartFrame
      title={t('reports.zeroQuantityAlerts')}
      table={`/reports/${NAME}`}
      tools={<LocationChoice report={report} />}
      query={report.rows}
      sums={[
        { label: t('reports.locations'), value: formatQuantity(locations), note: t('reports.withNothing') },
        {
          label: t('reports.products'),
          value: formatQuantity(rows.length),
          note: t('reports.soldOut', { count: rows.length }),
        },
        {
          label: t('reports.average'),
          value: formatQuantity(average),
          note: t('reports.perLocation', { count: average }),
        },
        { label: t('reports.reserved'), value: reservedIn(rows), note: t('reports.reservedInAll') },
      ]}
      heading={t('reports.missingByLocation')}
      entries={largestGroups(rows, row => row.location?.name, countOf)}
      bars={[{ name: t('reports.missingProducts'), read: ({ rows }) => countOf(rows), tone: 'brand' }]}
      write={formatQuantity}
      tipOf={({ name, rows }) => (
        <ReportTip
          name={name}
          facts={[
            [t('reports.missingProducts'), rows.length],
            [t('reports.reserved'), reservedIn(rows)],
            [t('reports.totalStock'), totalIn(rows)],
          ]}
          list={{ label: t('reports.products'), names: namesOf(rows, row => row.product?.name), most: 5 }}
        />
      )}
      empty={{
        icon: TriangleAlert,
        title: t('reports.noZeroQuantityFound'),
        note: t('reports.noZeroQuantityDesc'),
      }}
    />
  );
}
