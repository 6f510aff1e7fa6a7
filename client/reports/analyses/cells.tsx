import type { ReactNode } from 'react';
import type { Column } from '../../shell/ui/DataTable.tsx';

interface Product {
  product_name: string;
  sku: string | null;
  category: string | null;
}

interface ProductDetails<Row> {
  /** A word before the name. */
  markOf?: (row: Row) => ReactNode;
  adviceOf?: (row: Row) => ReactNode;
  /** What other columns tell, which a phone has not. */
  onPhone?: (row: Row) => ReactNode;
}

/** The product that a row is about. */
export const productColumn = <Row extends Product>(
  title: string,
  { markOf, adviceOf, onPhone }: ProductDetails<Row> = {},
): Column<Row> => ({
  title,
  place: 'item-cell',
  cell: row => (
    <>
      {markOf?.(row)} <strong>{row.product_name}</strong>
      <p className="note">{[row.sku || '-', row.category].filter(Boolean).join(' • ')}</p>
      {adviceOf && <p className="note">{adviceOf(row)}</p>}
      {onPhone && <div className="note phone-only">{onPhone(row)}</div>}
    </>
  ),
});

export const productSearch = ({ product_name, sku, category }: Product) => [product_name, sku, category];

/** A figure that stands alone on a phone, with what it means. */
export const namedFigure = (name: string, figure: ReactNode) => (
  <>
    <span className="strong">{figure}</span>
    <p className="note phone-only figure-name">{name}</p>
  </>
);
