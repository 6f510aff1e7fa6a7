import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { TrendingUp } from 'lucide-react';
import { withQuery } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { ReportTip } from '../frame/ReportTip.tsx';
import { largestGroups, namesOf } from '../frame/reportRows.ts';
import { SellingTools } from './SellingTools.tsx';
import { addUp, isCancelled, PATH, type SellingReportLine } from './sellingLines.ts';
import { useSellingFilters } from './useSellingFilters.ts';

/** How many lines the chart covers at most. */
const NEWEST = 1000;
const MOST_PRODUCTS = 15;

/** The products that brought in most. */
export default function SellingReportChartScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const filters = useSellingFilters('selling-report-chart');
  const asked = { ...filters.parameters, limit: NEWEST };
  const query = useQuery({
    queryKey: [PATH, asked],
    queryFn: () => request<SellingReportLine[]>(withQuery(PATH, asked)),
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: true,
    enabled: filters.scope.isReady,
  });
  const { data: lines = [], pagination } = query.data ?? {};
  const sold = lines.filter(line => !isCancelled(line));
  const all = addUp(sold);
  const isCut = (pagination?.totalItems ?? 0) > NEWEST;
  return (
    <ReportChartFrame
      title={t('reports.sellingReport')}
      table={PATH}
      tools={<SellingTools filters={filters} />}
      query={query}
      sums={[
        {
          label: t('reports.products'),
          value: formatQuantity(all.products),
          note: t('reports.sold', { count: all.products }),
        },
        { label: t('reports.revenue'), value: money(all.revenue), note: t('reports.generated') },
        {
          label: t('reports.quantitySold'),
          value: formatQuantity(all.units),
          note: t('reports.units', { count: all.units }),
        },
        {
          label: t('reports.orders'),
          value: formatQuantity(all.orders),
          note: t('reports.sales', { count: all.orders }),
        },
      ]}
      heading={t('reports.topProducts')}
      note={t(isCut ? 'reports.newestOnly' : 'reports.withoutCancelled', { count: formatQuantity(NEWEST) })}
      entries={largestGroups(sold, line => line.product?.name, revenueOf).slice(0, MOST_PRODUCTS)}
      bars={[{ name: t('reports.revenue'), read: ({ rows }) => revenueOf(rows), tone: 'brand' }]}
      write={money}
      tipOf={entry => <ProductTip {...entry} />}
      empty={{ icon: TrendingUp, title: t('reports.noSalesDataFound'), note: t('reports.noSalesDataDesc') }}
    />
  );
}

const revenueOf = (lines: readonly SellingReportLine[]) => addUp(lines).revenue;

function ProductTip({ name, rows }: { name: string; rows: readonly SellingReportLine[] }) {
  const { t } = useTexts();
  const money = useMoney();
  const writeDate = useDate();
  const { revenue, units } = addUp(rows);
  const customers = namesOf(rows, ({ customer }) =>
    customer.client_id ? customer.name : t('reports.walkIn'),
  );
  const last = rows
    .map(line => line.order_date)
    .sort()
    .at(-1);
  return (
    <ReportTip
      name={name}
      facts={[
        [t('reports.totalRevenue'), money(revenue)],
        [t('reports.quantitySold'), formatQuantity(units)],
        [t('reports.orders'), rows.length],
        [t('reports.avgUnitPrice'), money(units > 0 ? revenue / units : 0)],
        [t('reports.customers'), customers.length],
        [t('reports.locations'), namesOf(rows, line => line.location.name).length],
        [t('reports.lastSale'), writeDate(last)],
      ]}
      list={{ label: t('reports.topCustomers'), names: customers, most: 3 }}
    />
  );
}
