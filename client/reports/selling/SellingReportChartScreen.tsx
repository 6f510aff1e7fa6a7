import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { TrendingUp } from 'lucide-react';
import { withQuery } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatNumber } from '../frame/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { differentNames, largestGroups, latestOf } from '../frame/reportRows.ts';
import { SellingTools } from './SellingTools.tsx';
import { addUp, isCancelled, PATH, type SellingReportLine } from './sellingLines.ts';
import { useSellingFilters } from './useSellingFilters.ts';

/** How many lines the chart covers at most. */
const NEWEST = 1000;
const MOST_PRODUCTS = 15;

const revenueOf = (lines: readonly SellingReportLine[]) => addUp(lines).revenue;

/** The products that brought in most. */
export default function SellingReportChartScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const writeDate = useDate();
  const filters = useSellingFilters('selling-report-chart');
  const asked = { ...filters.parameters, limit: NEWEST };
  const query = useQuery({
    queryKey: [PATH, asked],
    queryFn: () => request<SellingReportLine[]>(withQuery(PATH, asked)),
    placeholderData: keepPreviousData,
    enabled: filters.scope.isReady,
  });
  const { data: lines = [], pagination } = query.data ?? {};
  const sold = lines.filter(line => !isCancelled(line));
  const all = addUp(sold);
  const isCut = (pagination?.totalItems ?? 0) > NEWEST;
  return (
    <ReportChartFrame
      name="selling-report"
      icon={TrendingUp}
      tools={<SellingTools filters={filters} />}
      query={query}
      sums={[
        ['reports.totalProducts', all.products, 'reports.sold'],
        ['reports.totalRevenue', money(all.revenue), 'reports.generated'],
        ['reports.quantitySold', all.units, 'reports.units'],
        ['reports.totalOrders', all.orders, 'reports.sales'],
      ]}
      heading="reports.topProducts"
      note={t(isCut ? 'reports.newestOnly' : 'reports.withoutCancelled', { count: formatNumber(NEWEST) })}
      entries={largestGroups(sold, line => line.product?.name, revenueOf).slice(0, MOST_PRODUCTS)}
      bars={[{ name: 'reports.revenue', read: revenueOf, tone: 'brand' }]}
      write={money}
      tipOf={lines => {
        const { revenue, units } = addUp(lines);
        const customers = differentNames(lines, ({ customer }) =>
          customer.client_id ? customer.name : t('reports.walkIn'),
        );
        return {
          facts: [
            ['reports.totalRevenue', money(revenue)],
            ['reports.quantitySold', formatNumber(units)],
            ['reports.orders', lines.length],
            ['reports.avgUnitPrice', money(units > 0 ? revenue / units : 0)],
            ['reports.customers', customers.length],
            ['reports.locations', differentNames(lines, line => line.location.name).length],
            ['reports.lastSale', writeDate(latestOf(lines, line => line.order_date))],
          ],
          list: { label: 'reports.topCustomers', names: customers, most: 3 },
        };
      }}
    />
  );
}
