/*
 * Draws reserved against available quantities per product, from the same report and row conversion
 * as the critical stock table. The rows feed two separate calculations: the totals cover all of
 * them, while the bars cover groups of rows that share a product name.
 */
import { ChartColumn } from 'lucide-react';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { distinctNames, largestGroups, sumBy } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { criticalRows, reservedIn, type ShortageRow, totalIn } from './stockRows.ts';

/**
 * Applied after grouping, so it limits the bars and not the totals. Groups are measured by
 * reserved quantity, which means that a product with much available but little reserved can be
 * left out.
 */
const MAX_PRODUCTS = 20;

/**
 * Takes a list because it serves the overall total, each bar and each tooltip.
 */
const availableIn = (rows: readonly ShortageRow[]) => sumBy(rows, row => row.available_quantity);

/** Chart of the reserved and the available quantities of products with low stock. */
export default function CriticalStockLevelsChartScreen() {
  const report = useLocationReport('critical-stock-levels', criticalRows, 'critical-stock-levels-chart');
  // Until data arrives the list is empty, and the row count is 0.
  const { data: rows = [] } = report.query;
  return (
    <ReportChartFrame
      {...report}
      icon={ChartColumn}
      sums={[
        ['reports.reserved', reservedIn(rows)],
        ['reports.available', availableIn(rows)],
        ['reports.totalStock', totalIn(rows)],
        ['reports.status', rows.length, 'reports.criticalOrOut'],
      ]}
      heading="reports.comparison"
      entries={largestGroups(rows, row => row.product?.name, reservedIn).slice(0, MAX_PRODUCTS)}
      bars={[
        { name: 'reports.reserved', read: reservedIn, tone: 'brand' },
        { name: 'reports.available', read: availableIn, tone: 'good' },
      ]}
      longestName={20}
      write={formatNumber}
      tooltipOf={rows => ({
        facts: [
          ['reports.reserved', formatNumber(reservedIn(rows))],
          ['reports.available', formatNumber(availableIn(rows))],
          ['reports.totalStock', formatNumber(totalIn(rows))],
          ['reports.location', distinctNames(rows, row => row.location?.name).join(', ')],
        ],
      })}
    />
  );
}
