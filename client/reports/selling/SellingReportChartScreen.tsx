import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { TrendingUp } from 'lucide-react';
import { withQuery } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatNumber } from '../frame/formatNumber.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { distinctNames, largestGroups, latestOf } from '../frame/reportRows.ts';
import { SellingFilterBar } from './SellingFilterBar.tsx';
import { isCancelled, SELLING_REPORT_PATH, type SellingReportLine, sellingTotalsOf } from './sellingLines.ts';
import { useSellingFilters } from './useSellingFilters.ts';

/** The chart covers only the newest lines. */
const MAX_LINES = 1000;
const MAX_PRODUCTS = 15;

const revenueOf = (lines: readonly SellingReportLine[]) => sellingTotalsOf(lines).revenue;

/** Chart of the products with the highest revenue. */
export default function SellingReportChartScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const writeDate = useDate();
  const filters = useSellingFilters('selling-report-chart');
  const parameters = { ...filters.parameters, limit: MAX_LINES };
  const query = useQuery({
    queryKey: [SELLING_REPORT_PATH, parameters],
    queryFn: () => request<SellingReportLine[]>(withQuery(SELLING_REPORT_PATH, parameters)),
    placeholderData: keepPreviousData,
    enabled: filters.scope.isReady,
  });
  const { data: lines = [], pagination } = query.data ?? {};
  const sold = lines.filter(line => !isCancelled(line));
  const all = sellingTotalsOf(sold);
  const isTruncated = (pagination?.totalItems ?? 0) > MAX_LINES;
  return (
    <ReportChartFrame
      name="selling-report"
      icon={TrendingUp}
      tools={<SellingFilterBar filters={filters} />}
      query={query}
      sums={[
        ['reports.totalProducts', all.products, 'reports.sold'],
        ['reports.totalRevenue', money(all.revenue), 'reports.generated'],
        ['reports.quantitySold', all.units, 'reports.units'],
        ['reports.totalOrders', all.orders, 'reports.sales'],
      ]}
      heading="reports.topProducts"
      note={t(isTruncated ? 'reports.newestOnly' : 'reports.withoutCancelled', {
        count: formatNumber(MAX_LINES),
      })}
      entries={largestGroups(sold, line => line.product?.name, revenueOf).slice(0, MAX_PRODUCTS)}
      bars={[{ name: 'reports.revenue', read: revenueOf, tone: 'brand' }]}
      write={money}
      tooltipOf={lines => {
        const { revenue, units } = sellingTotalsOf(lines);
        const customers = distinctNames(lines, ({ customer }) =>
          customer.client_id ? customer.name : t('reports.walkIn'),
        );
        return {
          facts: [
            ['reports.totalRevenue', money(revenue)],
            ['reports.quantitySold', formatNumber(units)],
            ['reports.orders', lines.length],
            ['reports.avgUnitPrice', money(units > 0 ? revenue / units : 0)],
            ['reports.customers', customers.length],
            ['reports.locations', distinctNames(lines, line => line.location.name).length],
            ['reports.lastSale', writeDate(latestOf(lines, line => line.order_date))],
          ],
          list: { label: 'reports.topCustomers', names: customers, maxShown: 3 },
        };
      }}
    />
  );
}
