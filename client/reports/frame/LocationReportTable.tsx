import { useList } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { useSort } from '../../shell/ui/SortTitle.tsx';
import { type CsvColumn, exportReportCsv, writeRows } from './exportReportCsv.ts';
import { ReportTableFrame } from './ReportTableFrame.tsx';
import { type Orders, sortRows } from './reportRows.ts';
import type { LocationReport } from './useLocationReport.tsx';
import { useToday } from './useToday.ts';

interface LocationReportTableProps<Row> {
  report: LocationReport<Row>;
  summaryOf: (rows: readonly Row[]) => string;
  columns: readonly Column<Row>[];
  keyOf: (row: Row) => string | number;
  /** By what the rows can be sorted. The first one is the order of the report, and of its file. */
  orders: Orders<Row>;
  isDescending?: boolean;
  fileColumns: readonly CsvColumn<Row>[];
}

/** A report whose rows are all on the device: five of them at a time, in any order, and all of them in a file. */
export function LocationReportTable<Row>(props: LocationReportTableProps<Row>) {
  const { report, summaryOf, columns, keyOf, orders, isDescending = false, fileColumns } = props;
  const { name, query, location_id, place, tools } = report;
  const { data } = query;
  const { language } = useTexts();
  const today = useToday();
  const [first = ''] = Object.keys(orders);
  const sort = useSort(first, isDescending);
  const sorted = sortRows(data, orders[sort.key], sort.isDescending);
  const narrowedBy = [location_id, sort.key, sort.isDescending];
  const list = useList<Row>(name, { among: { ...query, data: sorted, narrowedBy } });
  const exportAll = () =>
    exportReportCsv({
      language,
      name: [name, place],
      today,
      columns: fileColumns,
      rows: [writeRows(language, fileColumns, sortRows(data, orders[first], isDescending) ?? [])],
    });
  return (
    <ReportTableFrame
      name={name}
      list={list}
      tools={tools}
      summary={`(${summaryOf(data ?? [])})`}
      // Until the rows of another place have come, those of the last one stand there.
      isExporting={query.isPlaceholderData}
      onExport={exportAll}
      query={list.rows}
      columns={columns}
      keyOf={keyOf}
      sort={sort}
    />
  );
}
