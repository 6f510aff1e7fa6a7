/*
 * Ranks suppliers by the quantity they delivered and sums up the whole report above the chart.
 * Rows arrive flattened, one per product line of a supplier, and totalQuantityOf measures the
 * grand total, the groups and the bars alike. Suppliers are therefore counted by distinct id, not
 * by row.
 */
import { Truck } from 'lucide-react';
import { useDate } from '../../shell/session/companySettings.ts';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { countDistinct, distinctNames, largestGroups, latestOf } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { suppliesOf, totalQuantityOf } from './supplies.ts';

/**
 * Cuts the list of bars only; the sums above still include the suppliers left out.
 */
const MAX_SUPPLIERS = 15;

/** Chart of the suppliers with the largest deliveries. */
export default function SupplierSupplyAnalysisChartScreen() {
  const writeDate = useDate();
  const report = useLocationReport('supplier-supply-analysis', suppliesOf, 'supplier-supply-analysis-chart');
  const { data: rows = [] } = report.query;
  // Divides the total quantity as well: 100 units from 3 suppliers give 33 after rounding. Without
  // suppliers the divisor is 1, which avoids dividing by zero.
  const suppliers = countDistinct(rows, row => row.supplier.supplier_id);
  return (
    <ReportChartFrame
      {...report}
      icon={Truck}
      sums={[
        ['reports.totalSuppliers', suppliers, 'reports.active'],
        ['reports.totalProducts', countDistinct(rows, row => row.product.product_id), 'reports.supplied'],
        ['reports.totalQuantity', totalQuantityOf(rows), 'reports.unitsSupplied'],
        ['reports.perSupplier', Math.round(totalQuantityOf(rows) / (suppliers || 1)), 'reports.units'],
      ]}
      heading="reports.topSuppliers"
      entries={largestGroups(rows, row => row.supplier.name, totalQuantityOf).slice(0, MAX_SUPPLIERS)}
      bars={[{ name: 'reports.quantitySupplied', read: totalQuantityOf, tone: 'brand' }]}
      write={formatNumber}
      tooltipOf={rows => {
        // There may be no date among the rows of a group; the check below then passes the empty
        // value on instead of formatting it.
        const last = latestOf(rows, row => row.last_supply_date);
        return {
          facts: [
            ['reports.totalSupplied', formatNumber(totalQuantityOf(rows))],
            ['reports.productsSupplied', rows.length],
            ['reports.locations', countDistinct(rows, row => row.location.name)],
            ['reports.lastSupply', last && writeDate(last)],
          ],
          list: {
            label: 'reports.products',
            names: distinctNames(rows, row => row.product.name),
            maxShown: 5,
          },
        };
      }}
    />
  );
}
