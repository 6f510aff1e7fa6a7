import type { ReactNode } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { StockRow } from './stockGrid.ts';

interface StockPlaceProps {
  row: StockRow;
  /** What else only a phone says here, where a row has no columns. */
  children?: ReactNode;
}

/** What lies where. */
export function StockPlace({ row: { product, location }, children }: StockPlaceProps) {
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
