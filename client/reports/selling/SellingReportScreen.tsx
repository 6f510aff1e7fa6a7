import { Package } from 'lucide-react';
import { useEffect } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard, SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { useSort } from '../../shell/ui/SortTitle.tsx';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { Across } from '../frame/Across.tsx';
import { ReportActions } from '../frame/ReportLinks.tsx';
import { compareReportRows } from '../frame/reportRows.ts';
import { useSalesExport } from './exportSales.ts';
import { SellingTools } from './SellingTools.tsx';
import { addUp, isCancelled, ORDERS, PATH, type SellingReportLine } from './sellingLines.ts';
import { useSellingColumns } from './useSellingColumns.tsx';
import { useSellingFilters } from './useSellingFilters.ts';
import '../reports.css';

/** The columns by which the server can sort all lines. By the others, those of the page are sorted. */
const SORTED_BY_SERVER = ['order_id', 'order_date'];

/** What the company sold, line by line. */
export default function SellingReportScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const filters = useSellingFilters('selling-report');
  const sort = useSort('order_date', true);
  const isOfPage = !SORTED_BY_SERVER.includes(sort.key);
  const order = isOfPage ? {} : { sortBy: sort.key, sortOrder: sort.isDescending ? 'DESC' : 'ASC' };
  const [search, keepSearch] = usePersistentState('reports:selling-report:search', '');
  const list = useList<SellingReportLine>(PATH, {
    parameters: { ...filters.parameters, ...order },
    search,
    enabled: filters.scope.isReady,
  });
  const { text } = list.search;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another text is kept
  useEffect(() => keepSearch(text), [text]);
  const download = useSalesExport(filters, text);

  const { data } = list.rows;
  const read = ORDERS[sort.key];
  const rows = isOfPage
    ? data?.toSorted((a, b) => compareReportRows(read?.(a), read?.(b), sort.isDescending))
    : data;
  const { orders, revenue } = addUp(data ?? []);
  return (
    <ListCard
      title={t('reports.sellingReport')}
      note={
        <>
          {t('reports.sellingReportDesc')}{' '}
          {data && data.length > 0 && (
            <strong>{t('reports.salesOfPage', { orders, revenue: money(revenue) })}</strong>
          )}
        </>
      }
      noun="records"
      list={list}
      action={
        <ReportActions
          isEmpty={!data?.length}
          isBusy={download.isPending}
          onExport={() => download.mutate()}
        />
      }
      tools={
        <>
          <SearchBox search={list.search} label={t('reports.searchPlaceholder')} />
          <SellingTools filters={filters} />
        </>
      }
    >
      <Across label={t('reports.sellingReport')}>
        <DataTable
          query={{ ...list.rows, data: rows }}
          columns={useSellingColumns()}
          keyOf={line => line.item_id}
          toneOf={line => (isCancelled(line) ? 'bad' : undefined)}
          sort={sort}
          empty={
            <Empty icon={Package} title={t('reports.noSalesDataFound')}>
              {t('reports.noSalesDataDesc')}
            </Empty>
          }
        />
      </Across>
    </ListCard>
  );
}
