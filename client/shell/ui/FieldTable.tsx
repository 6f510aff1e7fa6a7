import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import './fieldTable.css';

export interface FieldColumn<Row> {
  key: string;
  title: string;
  cell: (row: Row, index: number) => ReactNode;
  /** Aligns amounts and quantities to the right. */
  isAmount?: boolean;
  total?: ReactNode;
}

/** Labels of a field in a table: the column's title, and for screen readers also the row. */
export const cellLabelsOf = (title: string, row: string) => ({
  label: title,
  'aria-label': `${row} · ${title}`,
});

interface FieldTableProps<Row> {
  /** The first column names the row. */
  columns: readonly FieldColumn<Row>[];
  rows: readonly Row[];
  keyOf: (row: Row) => string | number;
  hasTotals?: boolean;
}

/** Table with the same fields for several records. In a narrow window, each record is a card. */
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
