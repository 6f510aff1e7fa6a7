/*
 * Charts products by revenue from a single server query. The filters supply its parameters, and it
 * waits until the scope is ready, so that a stored selection of places is checked first. The
 * totals above the chart come from the server, while bars and tooltips are computed here from the
 * returned products, grouped by name. A bar can thus stand for several products, which is why its
 * tooltip adds up their figures.
 */
import { TrendingUp } from 'lucide-react';
import type { getSoldProducts } from '../../../server/services/reports/soldProducts.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { withQuery } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useDate, useMoney, useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { largestGroups, latestOf, sumBy } from '../frame/reportRows.ts';
import { SellingFilterBar } from './SellingFilterBar.tsx';
import { SELLING_REPORT_PATH } from './sellingLines.ts';
import { useSellingFilters } from './useSellingFilters.ts';

type SoldProducts = ResponseData<typeof getSoldProducts>;
type SoldProduct = SoldProducts['products'][number];

/**
 * Both ranks the groups and supplies the value of their bars, so the order and the bars agree.
 */
const revenueOf = (products: readonly SoldProduct[]) => sumBy(products, ({ revenue }) => revenue);

/** Chart of the products with the highest revenue. */
export default function SellingReportChartScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const writePrice = useUnitPrice();
  const writeDate = useDate();
  const filters = useSellingFilters('selling-report-chart');
  const query = useApiQuery<SoldProducts>(withQuery(`${SELLING_REPORT_PATH}/products`, filters.parameters), {
    enabled: filters.scope.isReady,
  });
  // The defaults apply while there is no data, so the sums and the note have something to read.
  // The note compares the two counts: if the server reports 80 products but returns 50, it says
  // that only the top ones are shown.
  const { products = [], totals = { products: 0, revenue: 0, units: 0, orders: 0 } } = query.data ?? {};
  return (
    <ReportChartFrame
      name="selling-report"
      icon={TrendingUp}
      tools={<SellingFilterBar filters={filters} />}
      query={query}
      sums={[
        ['reports.totalProducts', totals.products, 'reports.sold'],
        ['reports.totalRevenue', money(totals.revenue), 'reports.generated'],
        ['reports.quantitySold', totals.units, 'reports.units'],
        ['reports.totalOrders', totals.orders, 'reports.sales'],
      ]}
      heading="reports.topProducts"
      note={t(totals.products > products.length ? 'reports.topOnly' : 'reports.withoutCancelled', {
        count: products.length,
      })}
      entries={largestGroups(products, ({ name }) => name, revenueOf)}
      bars={[{ name: 'reports.revenue', read: revenueOf, tone: 'brand' }]}
      write={money}
      tooltipOf={products => {
        const sum = (name: 'units' | 'lines' | 'customers' | 'locations') =>
          sumBy(products, product => product[name]);
        // The average price below divides the sums, so it is weighted by quantity: 10 units for
        // 200 and 30 units for 300 give 500 / 40 = 12.5, not 15, the mean of 20 and 10. Without
        // units it is 0, which avoids a division by zero.
        const [revenue, units] = [revenueOf(products), sum('units')];
        // Joins the lists of the products one after the other. An entry without a name appears as
        // the walk-in text.
        const customers = products.flatMap(product => product.top_customers);
        return {
          facts: [
            ['reports.totalRevenue', money(revenue)],
            ['reports.quantitySold', formatNumber(units)],
            ['reports.orders', sum('lines')],
            ['reports.avgUnitPrice', writePrice(units > 0 ? revenue / units : 0)],
            ['reports.customers', sum('customers')],
            ['reports.locations', sum('locations')],
            ['reports.lastSale', writeDate(latestOf(products, ({ last_sale }) => last_sale))],
          ],
          list: {
            label: 'reports.topCustomers',
            names: customers.map(name => name ?? t('reports.walkIn')),
            maxShown: 3,
            count: sum('customers'),
          },
        };
      }}
    />
  );
}
