/*
 * Shows the out-of-stock rows in the shared stock table, with column sorting removed.
 */
import { LocationReportTable } from '../frame/LocationReportTable.tsx';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { outOfStockRows, type ShortageRow } from './stockRows.ts';
import { useStockTable } from './useStockTable.tsx';

const SORT_VALUES = { location: (row: ShortageRow) => row.location?.name };

/** Table of the products out of stock at each location. */
export default function ZeroQuantityAlertsScreen() {
  // The columns are taken apart from the rest because their sort keys (reserved, total, status)
  // have no matching reader in SORT_VALUES; they are dropped below.
  const { columns, ...table } = useStockTable('reports.zeroSummary');
  return (
    <LocationReportTable
      {...table}
      report={useLocationReport('zero-quantity-alerts', outOfStockRows)}
      columns={columns.map(({ sortKey, ...column }) => column)}
      sortValues={SORT_VALUES}
    />
  );
}
