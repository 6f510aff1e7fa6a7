import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { ReportTableFrame } from '../frame/ReportTableFrame.tsx';
import { countDifferent } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.ts';
import { type CriticalStock, fileColumns, keyOf, type StockRow } from './stockRows.ts';
import { useStockColumns } from './useStockColumns.tsx';

const NAME = 'critical-stock-levels';
const asTheyAre = (rows: CriticalStock[]): StockRow[] => rows;

const ORDERS = {
  available: (row: StockRow) => row.available_quantity,
  reserved: (row: StockRow) => row.reserved_quantity,
  total: (row: StockRow) => row.total_quantity,
  status: (row: StockRow) => row.status,
};

/** What is about to run out, or has. */
export default function CriticalStockLevelsScreen() {
  const { t } = useTexts();
  return (
    <ReportTableFrame
      report={useLocationReport(NAME, NAME, asTheyAre)}
      texts={{
        title: t('reports.criticalStockLevels'),
        note: t('reports.criticalStockDesc'),
        empty: t('reports.noCriticalStockFound'),
        emptyNote: t('reports.noCriticalStockDesc'),
      }}
      summaryOf={rows =>
        t('reports.criticalSummary', {
          locations: countDifferent(rows, row => row.location?.location_id),
          products: formatQuantity(rows.length),
        })
      }
      columns={useStockColumns()}
      keyOf={keyOf}
      orders={ORDERS}
      file={{ name: NAME, columns: fileColumns(t) }}
    />
  );
}
