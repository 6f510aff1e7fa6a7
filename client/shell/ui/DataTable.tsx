import type { ReactNode } from 'react';
import type { Among, Reading } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { classes, type Tone } from './classes.ts';
import { Failure, Skeleton } from './Signs.tsx';
import { type Sort, SortTitle, wayOf } from './SortTitle.tsx';
import { useDrawnRows } from './useDrawnRows.tsx';
import { WholeRow } from './WholeRow.tsx';
import './dataTable.css';
import './rowCards.css';

export interface Column<Row> {
  title: string;
  cell: (row: Row) => ReactNode;
  /** Where it stands when a row becomes a card on a phone. A column without a place is left out there. */
  place?: 'item-cell' | 'figure' | 'detail' | 'row-actions';
  /** Money and quantities stand on the right. */
  isAmount?: boolean;
  /** A code stays in one piece, and a name breaks between its words. */
  text?: 'code' | 'name';
  /** Waits for a wide window. */
  isSpare?: boolean;
  /** By what a press on the title sorts, where the table has an order to choose. */
  sortKey?: string;
}

interface DataTableProps<Row> {
  query: Reading<readonly Row[]> & Partial<Pick<Among<Row>, 'narrowedBy'>>;
  /** Those that have nothing for the user are left out. */
  columns: readonly (Column<Row> | false)[];
  keyOf: (row: Row) => string | number;
  /** Tints a row that needs attention; a word in it says why. */
  toneOf?: ((row: Row) => Tone | undefined) | undefined;
  sort?: Sort;
  /** On a phone a row tells everything as well, or has an action that does. */
  isWhole?: boolean;
  /** Says what belongs here, and offers the first step. */
  empty: ReactNode;
}

/** A list from the server in any state: on its way, failed, empty or full. */
export function DataTable<Row>({ query, keyOf, toneOf, sort, empty, ...props }: DataTableProps<Row>) {
  const columns = props.columns.filter(column => column !== false);
  const isCut = !props.isWhole && columns.some(({ place }) => !place);
  const last = columns.findLast(({ isSpare }) => !isSpare);
  const classIn = (column: Column<Row>) => classes(classOf(column), column === last && 'end-cell');
  const { data, error, isPlaceholderData } = query;
  const { drawn, end } = useDrawnRows(data, {
    search: JSON.stringify(query.narrowedBy),
    readOn: query.readOn,
  });
  if (!data && error) return <Failure of={query} />;
  if (data?.length === 0) return empty;
  return (
    <>
      <table className="table" aria-busy={!data || isPlaceholderData}>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={column.title} className={classIn(column)} aria-sort={wayOf(column, sort)}>
                {sort && column.sortKey ? <SortTitle column={column} sort={sort} /> : column.title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rowsByKey(drawn, keyOf)?.map(([key, row]) => (
            <tr key={key} className={toneOf?.(row)}>
              {columns.map(column => (
                <td key={column.title} className={classIn(column)}>
                  {column.text ? <span className={column.text}>{column.cell(row)}</span> : column.cell(row)}
                  {isCut && column.place === 'item-cell' && <WholeRow {...{ row, columns }} />}
                </td>
              ))}
            </tr>
          )) ?? <WaitingRows columns={columns} />}
        </tbody>
      </table>
      {query.readOn && error ? <Failure of={{ ...query, refetch: query.readOn }} /> : end}
    </>
  );
}

/** Who reads a long list on meets a row again when others were added before it meanwhile. */
const rowsByKey = <Row,>(rows: readonly Row[] | undefined, keyOf: DataTableProps<Row>['keyOf']) =>
  rows && [...new Map(rows.map(row => [keyOf(row), row]))];

const classOf = ({ place, isAmount, isSpare }: Column<never>) =>
  classes(place, isAmount && 'money', isSpare && 'spare');

const WIDTHS = ['62%', '44%', '71%', '53%', '58%'];

function WaitingRows({ columns }: { columns: readonly Column<never>[] }) {
  const { t } = useTexts();
  return WIDTHS.map((width, index) => (
    <tr key={width}>
      {columns.map((column, position) => (
        <td key={column.title} className={classOf(column)}>
          {index + position === 0 && <span className="unseen">{t('common.loading')}</span>}
          {column.place !== 'row-actions' && <Skeleton width={column.place === 'figure' ? '4rem' : width} />}
        </td>
      ))}
    </tr>
  ));
}
