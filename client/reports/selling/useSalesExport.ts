/*
 * Builds a CSV file from the lines that match the filters and the search, fetching the report page
 * by page. Each page becomes text as soon as it arrives, and the parts then go to
 * `exportReportCsv` together with the pieces of the file name. Pages are requested from the oldest
 * line on, but the result runs from the newest, because both the lines of a page and the pages are
 * reversed. If a request fails, `exportReportCsv` is not called and a toast shows the message.
 */
import { useMutation } from '@tanstack/react-query';
import { toastService } from '../../shell/notifications.ts';
import { type QueryParameters, withQuery } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import { useDate } from '../../shell/session/companySettings.ts';
import type { Language } from '../../shell/texts/language.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type CsvColumn, exportReportCsv, formatCsvRows } from '../frame/exportReportCsv.ts';
import { useToday } from '../frame/useToday.ts';
import { nameOfMonth } from '../period/months.ts';
import { SELLING_REPORT_PATH, type SellingReportLine, unitOf } from './sellingLines.ts';
import type { SellingFilters } from './useSellingFilters.ts';

const PAGE_SIZE = 5000;

/** Exports all lines of the report, not only those of the page. */
export function useSalesExport({ month, scope, rules, parameters }: SellingFilters, search: string) {
  const { t, language } = useTexts();
  const writeDate = useDate();
  const today = useToday();
  return useMutation({
    mutationFn: async () => {
      // Built once and used twice, because the rows that `readRows` formats must match the columns
      // given to `exportReportCsv` in number and order.
      const columns = columnsOf(t, writeDate);
      exportReportCsv({
        language,
        name: [
          'selling-report',
          scope.count > 0 && scope.text,
          month && nameOfMonth(month, 'en'),
          search,
          rules.parameter && t('reports.advancedFilters'),
        ],
        today,
        columns,
        rows: await readRows(language, columns, { ...parameters, search }),
      });
    },
    onError: ({ message }) => toastService.error(t('reports.notExported'), message),
  });
}

/** Reads all lines as CSV text, the newest first. As objects, the lines of years would exceed the memory. */
async function readRows(
  language: Language,
  columns: CsvColumn<SellingReportLine>[],
  parameters: QueryParameters,
) {
  const parts: string[] = [];
  // `pages` starts at 1 so that the first request is made, and each answer then updates it. If the
  // server reports 3 pages, the loop makes three requests; if new sales add a fourth meanwhile, it
  // reads that one too.
  for (let page = 1, pages = 1; page <= pages; page += 1) {
    // Requests the oldest lines first, so that new sales do not move lines to other pages.
    const pageParameters = { ...parameters, sortBy: 'order_date', sortOrder: 'ASC', page, limit: PAGE_SIZE };
    const { data, pagination } = await request<SellingReportLine[]>(
      withQuery(SELLING_REPORT_PATH, pageParameters),
    );
    // With pages [1, 2] and [3, 4], the first part holds 2, 1 and the second, 4, 3, is put before
    // it, which gives 4, 3, 2, 1. `reverse` changes `data` in place, but nothing reads it
    // afterwards. An empty page adds no part.
    if (data.length > 0) parts.unshift(formatCsvRows(language, columns, data.reverse()));
    // An answer without pagination counts as the only page and ends the loop.
    pages = pagination?.totalPages ?? 1;
  }
  return parts;
}

/**
 * `||` rather than `??` also replaces empty texts, so a blank email or address becomes a dash and
 * a blank unit becomes "pcs". The product is read with `?.`, because a line may have none.
 */
const columnsOf = (t: Translate, dateOf: (date: string) => string): CsvColumn<SellingReportLine>[] => [
  ['Order ID', line => line.order_id],
  [t('reports.orderDate'), line => dateOf(line.order_date), 'date'],
  [t('reports.orderStatus'), line => line.order_status],
  [t('reports.location'), line => line.location.name],
  ['Location Address', line => line.location.address || '-'],
  [t('reports.customer'), line => line.customer.name],
  ['Customer Email', line => line.customer.email || '-'],
  ['Customer Phone', line => line.customer.phone || '-'],
  [t('reports.product'), line => line.product?.name],
  [t('reports.sku'), line => line.product?.sku || '-'],
  ['Unit', line => unitOf(line) || 'pcs'],
  [t('reports.quantitySold'), line => line.quantity_sold],
  [t('reports.unitPrice'), line => line.unit_price, 'money'],
  [t('reports.totalPrice'), line => line.total_price, 'money'],
];
