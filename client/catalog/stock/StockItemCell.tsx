import type { ReactNode } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { StockRow } from './stockGrid.ts';

interface StockItemCellProps {
  row: StockRow;
  /** Further details for phones, where a row has no columns. */
  children?: ReactNode;
}

/** Product of a stock row, with its SKU; on phones with its location instead. */
export function StockItemCell({ row: { product, location }, children }: StockItemCellProps) {
  const { t } = useTexts();
  return (
    <>
      <strong>{product.name}</strong>
      {product.sku && (
        <p className="note not-phone">
          {t('products.sku')}: {product.sku}
        </p>
      )}
      <p className="note phone-only">
        {location.name}
        {children}
      </p>
    </>
  );
}
