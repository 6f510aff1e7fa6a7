/*
 * Shows the sold lines page by page, with search, filters, sorting and an export. Filters and
 * search go to the server, and the returned page feeds both the summary and the table. Sorting is
 * split: some columns are ordered by the server, the others here within the page. The search text
 * goes in a circle: it is read from storage, handed to the list, and stored again when the list
 * has a new one.
 */
import { useEffect } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { useSort } from '../../shell/ui/SortTitle.tsx';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { ReportTableFrame } from '../frame/ReportTableFrame.tsx';
import { sortRows } from '../frame/reportRows.ts';
import { SellingFilterBar } from './SellingFilterBar.tsx';
import {
  isCancelled,
  PAGE_SORT_VALUES,
  SELLING_REPORT_PATH,
  type SellingReportLine,
  sellingTotalsOf,
} from './sellingLines.ts';
import { useSalesExport } from './useSalesExport.ts';
import { useSellingColumns } from './useSellingColumns.tsx';
import { useSellingFilters } from './useSellingFilters.ts';

/** Table of all sold lines. */
export default function SellingReportScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const filters = useSellingFilters('selling-report');
  const sort = useSort('order_date', true);
  // Decides who sorts. `order_date` has no entry, so this is undefined and the request carries
  // `sortBy` and `sortOrder`. For `unit_price` there is a function, so the request leaves both out
  // and `sortRows` orders the loaded page.
  const sortOnPage = PAGE_SORT_VALUES[sort.key];
  const serverOrder = sortOnPage ? {} : { sortBy: sort.key, sortOrder: sort.isDescending ? 'DESC' : 'ASC' };
  const [search, storeSearch] = usePersistentState('reports:selling-report:search', '');
  const list = useList<SellingReportLine>(SELLING_REPORT_PATH, {
    parameters: { ...filters.parameters, ...serverOrder },
    search,
    enabled: filters.scope.isReady,
  });
  const { text, typed } = list.search;
  // biome-ignore lint/correctness/useExhaustiveDependencies: stores only changes of the text
  useEffect(() => storeSearch(text), [text]);
  // The export uses the typed text, even before the search has applied it.
  const download = useSalesExport(filters, typed.trim());

  const { data } = list.rows;
  // The summary covers the loaded page only; until that arrives, it is taken from an empty list.
  const { orders, revenue } = sellingTotalsOf(data ?? []);
  return (
    <ReportTableFrame
      name="selling-report"
      list={list}
      tools={
        <>
          <SearchBox search={list.search} label={t('reports.searchPlaceholder')} />
          <SellingFilterBar filters={filters} />
        </>
      }
      summary={t('reports.salesOfPage', { orders, revenue: money(revenue) })}
      isExporting={download.isPending}
      onExport={() => download.mutate()}
      query={{ ...list.rows, data: sortRows(data, sortOnPage, sort.isDescending) }}
      columns={useSellingColumns()}
      keyOf={line => line.item_id}
      toneOf={line => (isCancelled(line) ? 'bad' : undefined)}
      sort={sort}
      hasRowDetails={false}
    />
  );
}
