/*
 * Charts how many stock rows each location has in the report of products that ran out. Every row
 * stands for one product at one location, so counting rows gives the length of a bar, and a
 * product missing at two locations counts twice in the total. The tooltip works on the rows of its
 * own group.
 */
import { TriangleAlert } from 'lucide-react';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { countDistinct, distinctNames, largestGroups } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { outOfStockRows, reservedIn, type ShortageRow, totalIn } from './stockRows.ts';

/**
 * Passed both as the measure for the groups and as the reader of the bar, so order and length
 * agree.
 */
const countOf = (rows: readonly ShortageRow[]) => rows.length;

/** Chart of the number of products out of stock per location. */
export default function ZeroQuantityAlertsChartScreen() {
  const report = useLocationReport('zero-quantity-alerts', outOfStockRows, 'zero-quantity-alerts-chart');
  const { data: rows = [] } = report.query;
  // Also the divisor of the average: 7 rows at 3 locations give 7 / 3, rounded to 2. With no
  // locations the divisor becomes 1, and the average is 0 instead of NaN.
  const locations = countDistinct(rows, row => row.location?.location_id);
  return (
    <ReportChartFrame
      {...report}
      icon={TriangleAlert}
      sums={[
        ['reports.totalLocations', locations, 'reports.withNothing'],
        ['reports.totalProducts', rows.length, 'reports.soldOut'],
        ['reports.average', Math.round(rows.length / (locations || 1)), 'reports.perLocation'],
        ['reports.reserved', reservedIn(rows), 'reports.reservedInAll'],
      ]}
      heading="reports.missingByLocation"
      entries={largestGroups(rows, row => row.location?.name, countOf)}
      bars={[{ name: 'reports.missingProducts', read: countOf, tone: 'brand' }]}
      write={formatNumber}
      tooltipOf={rows => ({
        facts: [
          ['reports.missingProducts', rows.length],
          ['reports.reserved', formatNumber(reservedIn(rows))],
          ['reports.totalStock', formatNumber(totalIn(rows))],
        ],
        list: {
          label: 'reports.products',
          names: distinctNames(rows, row => row.product?.name),
          maxShown: 5,
        },
      })}
    />
  );
}
