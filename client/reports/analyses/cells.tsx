import type { ReactNode } from 'react';

interface Product {
  product_id: number;
  product_name: string;
  sku: string | null;
  category: string | null;
}

interface ProductCellProps {
  product: Product;
  /** A word before the name. */
  mark?: ReactNode;
  advice?: string;
  /** What other columns tell, which a phone has not. */
  children?: ReactNode;
}

/** The product that a row is about. */
export const ProductCell = ({ product, mark, advice, children }: ProductCellProps) => (
  <>
    {mark} <strong>{product.product_name}</strong>
    <p className="note">{[product.sku || '-', product.category].filter(Boolean).join(' • ')}</p>
    {advice && <p className="note">{advice}</p>}
    {children && <div className="note phone-only">{children}</div>}
  </>
);

/** What the analyses of single products have in common. */
export const ofProducts = {
  keyOf: ({ product_id }: Product) => product_id,
  search: 'ai.common.searchPlaceholder',
  searchedIn: ({ product_name, sku, category }: Product) => [product_name, sku, category],
  noun: 'products',
} as const;
