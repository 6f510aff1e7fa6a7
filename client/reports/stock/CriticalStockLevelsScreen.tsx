import { LocationReportTable } from '../frame/LocationReportTable.tsx';
import { useLocationReport } from '../frame/useLocationReport.ts';
import { criticalRows, type StockRow } from './stockRows.ts';
import { useStockTable } from './useStockTable.tsx';

const ORDERS = {
  available: (row: StockRow) => row.available_quantity,
  reserved: (row: StockRow) => row.reserved_quantity,
  total: (row: StockRow) => row.total_quantity,
  status: (row: StockRow) => row.status,
};

/** What is about to run out, or has. */
export default function CriticalStockLevelsScreen() {
  return (
    <LocationReportTable
      {...useStockTable('reports.criticalSummary')}
      report={useLocationReport('critical-stock-levels', criticalRows)}
      orders={ORDERS}
    />
  );
}
