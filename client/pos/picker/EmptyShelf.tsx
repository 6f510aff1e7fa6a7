import { useQuery } from '@tanstack/react-query';
import { Package, PackageOpen } from 'lucide-react';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DeadEnd } from '../DeadEnd.tsx';

/** Nothing can be sold here: the shop has no products yet, or none of them lies at this place. */
export function EmptyShelf() {
  const { t } = useTexts();
  const mayAddProducts = useRights('products').create;
  const mayAddStock = usePermissions().hasPermission('stockMovement', 'read');
  const { data: hasProducts, isPending } = useQuery({
    queryKey: ['/products', 'any'],
    queryFn: async () => (await request<unknown[]>('/products?limit=1')).data.length > 0,
  });
  if (isPending) return null;
  if (hasProducts === false) {
    return (
      <DeadEnd
        icon={Package}
        title={t('productPicker.noProducts')}
        way={mayAddProducts && { to: '/products', text: t('productPicker.addProducts') }}
      >
        {t('productPicker.noProductsNote')}
      </DeadEnd>
    );
  }
  return (
    <DeadEnd
      icon={PackageOpen}
      title={t('productPicker.noStock')}
      way={mayAddStock && { to: '/stock-movements', text: t('productPicker.addStock') }}
    >
      {t('productPicker.noneNote')}
    </DeadEnd>
  );
}
