import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import type { Product } from '../catalogTypes.ts';
import { Expiry } from './Expiry.tsx';
import { useExpiries } from './expiries.ts';
import { isService, unitLabelOf } from './productFilter.ts';

/** Columns of the products, except for the name, which the list adds itself. */
export function useProductColumns(): Column<Product>[] {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  const { data: expiries } = useExpiries();
  return [
    { title: t('products.sku'), isSpare: true, text: 'code', cell: ({ sku }) => sku || t('products.noSku') },
    {
      title: t('products.category'),
      text: 'name',
      cell: ({ category }) => category?.name ?? t('products.noCategory'),
    },
    {
      title: t('products.unit'),
      isSpare: true,
      cell: row => (isService(row) ? t('products.service') : unitLabelOf(row) || t('common.notAvailable')),
    },
    {
      title: t('products.costPrice'),
      isAmount: true,
      isSpare: true,
      cell: ({ cost_price }) => writePrice(cost_price ?? 0),
    },
    {
      title: t('products.sellingPrice'),
      isAmount: true,
      place: 'figure',
      cell: ({ selling_price }) => writePrice(selling_price ?? 0),
    },
    {
      title: t('products.expiry'),
      place: 'detail',
      cell: row => {
        if (isService(row)) return t('products.neverExpires');
        // Stays empty until the expiry dates are read: "no date" could be untrue.
        return expiries && <Expiry lot={expiries.get(row.product_id)} />;
      },
    },
  ];
}
