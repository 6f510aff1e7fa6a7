import { type ReactNode, useId } from 'react';
import type { LocalRows, QueryState } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { ButtonDescription } from './Button.tsx';
import { classes, type Tone } from './classes.ts';
import { RowDetailsButton } from './RowDetailsButton.tsx';
import { Failure, Skeleton } from './Signs.tsx';
import { type Sort, SortTitle, sortDirectionOf } from './SortTitle.tsx';
import { useInfiniteScroll } from './useInfiniteScroll.tsx';
import './dataTable.css';
import './rowCards.css';

export interface Column<Row> {
  title: string;
  cell: (row: Row) => ReactNode;
  /** Position when a row becomes a card on a phone. Columns without a position are hidden there. */
  place?: 'item-cell' | 'figure' | 'detail' | 'row-actions';
  /** Aligns amounts and quantities to the right. */
  isAmount?: boolean;
  /** A code is not wrapped; a name is wrapped between its words only. */
  text?: 'code' | 'name';
  /** Hidden in narrow windows. */
  isSpare?: boolean;
  /** Shows only the beginning of long texts. A press on the row shows all of them. */
  isCut?: boolean;
  /** Key for sorting by this column; undefined if it cannot be sorted. */
  sortKey?: string;
}

interface DataTableProps<Row> {
  query: QueryState<readonly Row[]> & Partial<Pick<LocalRows<Row>, 'narrowedBy'>>;
  /** False for columns that the user has no access to. */
  columns: readonly (Column<Row> | false)[];
  keyOf: (row: Row) => string | number;
  /** Colour of a row that needs attention. A word in the row must say why. */
  toneOf?: ((row: Row) => Tone | undefined) | undefined;
  sort?: Sort;
  /** On a phone, a press on a row shows all columns. False if the row shows everything or has an action for that. */
  hasRowDetails?: boolean;
  /** Explains what will be listed here, and offers the first step. */
  empty: ReactNode;
}

/** Table for the result of a query, also while it loads, after a failure, and without rows. */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const { query, keyOf, toneOf, sort, hasRowDetails = true, empty } = props;
  const columns = props.columns.filter(column => column !== false);
  const hasDetails = hasRowDetails && columns.some(({ place, isCut }) => !place || isCut);
  const last = columns.findLast(({ isSpare }) => !isSpare);
  const classIn = (column: Column<Row>) => classes(classOf(column), column === last && 'end-cell');
  const { data, error, isPlaceholderData } = query;
  const id = useId();
  const { drawn, end } = useInfiniteScroll(data, {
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
              <th key={column.title} className={classIn(column)} aria-sort={sortDirectionOf(column, sort)}>
                {sort && column.sortKey ? <SortTitle column={column} sort={sort} /> : column.title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rowsByKey(drawn, keyOf)?.map(([key, row], index) => (
            <tr key={key} className={toneOf?.(row)}>
              {columns.map(column => (
                <td key={column.title} className={classIn(column)}>
                  <Cell {...{ column, row }} nameId={id + index} />
                  {hasDetails && column.place === 'item-cell' && (
                    <RowDetailsButton {...{ row, columns }} nameId={id + index} />
                  )}
                </td>
              ))}
            </tr>
          )) ?? <SkeletonRows columns={columns} />}
        </tbody>
      </table>
      {query.readOn && error ? <Failure of={{ ...query, refetch: query.readOn }} /> : end}
    </>
  );
}

/** Content of a cell. The name of a row describes its buttons, because all rows have the same ones. */
function Cell<Row>({ column, row, nameId }: { column: Column<Row>; row: Row; nameId: string }) {
  const { place, text, cell } = column;
  const content = text ? <span className={text}>{cell(row)}</span> : cell(row);
  if (place === 'item-cell') return <div id={nameId}>{content}</div>;
  return place === 'row-actions' ? <ButtonDescription value={nameId}>{content}</ButtonDescription> : content;
}

/** Removes duplicates: rows added at the top meanwhile move others to the next page, where they are read again. */
const rowsByKey = <Row,>(rows: readonly Row[] | undefined, keyOf: DataTableProps<Row>['keyOf']) =>
  rows && [...new Map(rows.map(row => [keyOf(row), row]))];

const classOf = ({ place, isAmount, isSpare }: Column<never>) =>
  classes(place, isAmount && 'money', isSpare && 'spare');

const WIDTHS = ['62%', '44%', '71%', '53%', '58%'];

function SkeletonRows({ columns }: { columns: readonly Column<never>[] }) {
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
