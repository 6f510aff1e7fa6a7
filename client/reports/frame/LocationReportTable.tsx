import { useList } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { useSort } from '../../shell/ui/SortTitle.tsx';
import { type CsvColumn, exportReportCsv, formatCsvRows } from './exportReportCsv.ts';
import { ReportTableFrame } from './ReportTableFrame.tsx';
import { type SortValues, sortRows } from './reportRows.ts';
import type { LocationReport } from './useLocationReport.tsx';
import { useToday } from './useToday.ts';

interface LocationReportTableProps<Row> {
  report: LocationReport<Row>;
  summaryOf: (rows: readonly Row[]) => string;
  columns: readonly Column<Row>[];
  keyOf: (row: Row) => string | number;
  /** The first entry is the default order, and the order of the exported file. */
  sortValues: SortValues<Row>;
  isDescending?: boolean;
  fileColumns: readonly CsvColumn<Row>[];
}

/** Table of a report whose rows are all on the device: they are sorted and paginated there, and exported together. */
export function LocationReportTable<Row>(props: LocationReportTableProps<Row>) {
  const { report, summaryOf, columns, keyOf, sortValues, isDescending = false, fileColumns } = props;
  const { name, query, location_id, place, tools } = report;
  const { data } = query;
  const { language } = useTexts();
  const today = useToday();
  const [first = ''] = Object.keys(sortValues);
  const sort = useSort(first, isDescending);
  const sorted = sortRows(data, sortValues[sort.key], sort.isDescending);
  const narrowedBy = [location_id, sort.key, sort.isDescending];
  const list = useList<Row>(name, { localRows: { ...query, data: sorted, narrowedBy } });
  const exportAll = () =>
    exportReportCsv({
      language,
      name: [name, place],
      today,
      columns: fileColumns,
      rows: [formatCsvRows(language, fileColumns, sortRows(data, sortValues[first], isDescending) ?? [])],
    });
  return (
    <ReportTableFrame
      name={name}
      list={list}
      tools={tools}
      summary={`(${summaryOf(data ?? [])})`}
      // The table still shows the previous location until the rows of the new one arrive.
      isExporting={query.isPlaceholderData}
      onExport={exportAll}
      query={list.rows}
      columns={columns}
      keyOf={keyOf}
      sort={sort}
    />
  );
}
