/*
 * Joins the critical stock report to the shared stock table and supplies the values by which its
 * columns sort.
 */
import { LocationReportTable } from '../frame/LocationReportTable.tsx';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { criticalRows, type ShortageRow } from './stockRows.ts';
import { useStockTable } from './useStockTable.tsx';

/**
 * The keys must match the sort keys set in useStockTable; available has no column there.
 */
const SORT_VALUES = {
  available: (row: ShortageRow) => row.available_quantity,
  reserved: (row: ShortageRow) => row.reserved_quantity,
  total: (row: ShortageRow) => row.total_quantity,
  // Sorts by the server's status text, not by the translated badge.
  status: (row: ShortageRow) => row.status,
};

/** Table of products with low stock or none. */
export default function CriticalStockLevelsScreen() {
  return (
    <LocationReportTable
      {...useStockTable('reports.criticalSummary')}
      report={useLocationReport('critical-stock-levels', criticalRows)}
      sortValues={SORT_VALUES}
    />
  );
}
