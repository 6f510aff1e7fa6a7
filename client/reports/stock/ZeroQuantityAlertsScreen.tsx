import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { ReportTableFrame } from '../frame/ReportTableFrame.tsx';
import { countDifferent } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.ts';
import { fileColumns, keyOf, missingRows, type StockRow } from './stockRows.ts';
import { useStockColumns } from './useStockColumns.tsx';

const NAME = 'zero-quantity-alerts';
const ORDERS = { location: (row: StockRow) => row.location?.name };

/** What each location has none of. */
export default function ZeroQuantityAlertsScreen() {
  const { t } = useTexts();
  return (
    <ReportTableFrame
      report={useLocationReport(NAME, NAME, missingRows)}
      texts={{
        title: t('reports.zeroQuantityAlerts'),
        note: t('reports.zeroQuantityDesc'),
        empty: t('reports.noZeroQuantityFound'),
        emptyNote: t('reports.noZeroQuantityDesc'),
      }}
      summaryOf={rows =>
        t('reports.zeroSummary', {
          locations: countDifferent(rows, row => row.location?.location_id),
          products: formatQuantity(rows.length),
        })
      }
      columns={useStockColumns().map(({ sortKey, ...column }) => column)}
      keyOf={keyOf}
      orders={ORDERS}
      file={{ name: NAME, columns: fileColumns(t) }}
    />
  );
}
