import { LocationReportTable } from '../frame/LocationReportTable.tsx';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { missingRows, type ShortageRow } from './stockRows.ts';
import { useStockTable } from './useStockTable.tsx';

const ORDERS = { location: (row: ShortageRow) => row.location?.name };

/** What each location has none of. */
export default function ZeroQuantityAlertsScreen() {
  const { columns, ...table } = useStockTable('reports.zeroSummary');
  return (
    <LocationReportTable
      {...table}
      report={useLocationReport('zero-quantity-alerts', missingRows)}
      columns={columns.map(({ sortKey, ...column }) => column)}
      orders={ORDERS}
    />
  );
}
