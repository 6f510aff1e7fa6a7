import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import './fieldTable.css';

export interface FieldColumn<Row> {
  key: string;
  title: string;
  cell: (row: Row, index: number) => ReactNode;
  /** Money and quantities stand on the right. */
  isAmount?: boolean;
  total?: ReactNode;
}

/** Who sees a field knows its row; who hears it has to be told. */
export const namesOf = (title: string, row: string) => ({ label: title, 'aria-label': `${row} · ${title}` });

interface FieldTableProps<Row> {
  /** The first one says what a row is about. */
  columns: readonly FieldColumn<Row>[];
  rows: readonly Row[];
  keyOf: (row: Row) => string | number;
  hasTotals?: boolean;
}

/** A form with the same fields for several things. Where the window is narrow each of them is a card. */
export function FieldTable<Row>({ columns, rows, keyOf, hasTotals }: FieldTableProps<Row>) {
  const cellsOf = (contentOf: (column: FieldColumn<Row>) => ReactNode) =>
    columns.map((column, position) => {
      const Cell = position === 0 ? 'th' : 'td';
      return (
        <Cell key={column.key} className={classes(column.isAmount && 'money')} data-title={column.title}>
          {contentOf(column)}
        </Cell>
      );
    });
  return (
    <table className="field-table">
      <thead>
        <tr>
          {columns.map(({ key, title, isAmount }) => (
            <th key={key} className={classes(isAmount && 'money')}>
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={keyOf(row)}>{cellsOf(({ cell }) => cell(row, index))}</tr>
        ))}
      </tbody>
      {hasTotals && (
        <tfoot>
          <tr>{cellsOf(({ total }) => total)}</tr>
        </tfoot>
      )}
    </table>
  );
}
