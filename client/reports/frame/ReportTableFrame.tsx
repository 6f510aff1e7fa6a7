import { type LucideIcon, Package } from 'lucide-react';
import { useMemo } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { useSort } from '../../shell/ui/SortTitle.tsx';
import { Across } from './Across.tsx';
import { type CsvColumn, exportReportCsv, writeRows } from './exportReportCsv.ts';
import { LocationChoice } from './LocationChoice.tsx';
import { ReportActions } from './ReportLinks.tsx';
import { compareReportRows } from './reportRows.ts';
import type { LocationReport } from './useLocationReport.ts';
import { useToday } from './useToday.ts';
import '../reports.css';

interface ReportTableFrameProps<Row> {
  report: LocationReport<Row>;
  texts: { title: string; note: string; empty: string; emptyNote: string };
  /** What all rows come to, in a line. */
  summaryOf: (rows: readonly Row[]) => string;
  columns: readonly Column<Row>[];
  keyOf: (row: Row) => string | number;
  /** By what the rows can be sorted. The first one is the order of the report, and of its file. */
  orders: Record<string, (row: Row) => string | number | null | undefined>;
  isDescending?: boolean;
  file: { name: string; columns: readonly CsvColumn<Row>[] };
  icon?: LucideIcon;
}

/** A report whose rows are all on the device: five of them at a time, in any order, and all of them in a file. */
export function ReportTableFrame<Row>(props: ReportTableFrameProps<Row>) {
  const {
    report,
    texts,
    summaryOf,
    columns,
    keyOf,
    orders,
    isDescending = false,
    file,
    icon = Package,
  } = props;
  const today = useToday();
  const { rows, place } = report;
  const { data } = rows;
  const [first = ''] = Object.keys(orders);
  const sort = useSort(first, isDescending);
  const sorted = useMemo(() => sortRows(data, orders[sort.key], sort.isDescending), [data, orders, sort]);
  const narrowedBy = [report.location, sort.key, sort.isDescending];
  const list = useList<Row>(file.name, { among: { ...rows, data: sorted, narrowedBy } });
  const exportAll = () =>
    exportReportCsv({
      name: [file.name, place],
      today,
      columns: file.columns,
      rows: [writeRows(file.columns, sortRows(data, orders[first], isDescending) ?? [])],
    });
  return (
    <ListCard
      title={texts.title}
      note={
        <>
          {texts.note} {data && data.length > 0 && <strong>({summaryOf(data)})</strong>}
        </>
      }
      noun="records"
      list={list}
      tools={<LocationChoice report={report} />}
      action={<ReportActions isEmpty={!data?.length} onExport={exportAll} />}
    >
      <Across label={texts.title}>
        <DataTable
          query={list.rows}
          columns={columns}
          keyOf={keyOf}
          sort={sort}
          empty={
            <Empty icon={icon} title={texts.empty}>
              {texts.emptyNote}
            </Empty>
          }
        />
      </Across>
    </ListCard>
  );
}

function sortRows<Row>(
  rows: Row[] | undefined,
  read: ReportTableFrameProps<Row>['orders'][string] = () => null,
  isDescending: boolean,
) {
  return rows?.toSorted((a, b) => compareReportRows(read(a), read(b), isDescending));
}
