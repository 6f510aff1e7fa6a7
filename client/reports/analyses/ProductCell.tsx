import type { ReactNode } from 'react';

interface Product {
  product_id: number;
  product_name: string;
  sku: string | null;
  category: string | null;
}

interface ProductCellProps {
  product: Product;
  /** Badge before the name. */
  mark?: ReactNode;
  advice?: string;
  /** Contents of other columns, which are hidden on phones. */
  children?: ReactNode;
}

/** Table cell with the name, SKU and category of a product. */
export const ProductCell = ({ product, mark, advice, children }: ProductCellProps) => (
  <>
    {mark} <strong>{product.product_name}</strong>
    <p className="note">{[product.sku || '-', product.category].filter(Boolean).join(' • ')}</p>
    {advice && <p className="note">{advice}</p>}
    {children && <div className="note phone-only">{children}</div>}
  </>
);

/** Common properties of `AnalysisScreen` for analyses with one row per product. */
export const productAnalysisProps = {
  keyOf: ({ product_id }: Product) => product_id,
  search: 'ai.common.searchPlaceholder',
  searchedIn: ({ product_name, sku, category }: Product) => [product_name, sku, category],
  noun: 'products',
} as const;
