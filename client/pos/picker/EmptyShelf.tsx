import { Package, PackageOpen } from 'lucide-react';
import { useReading } from '../../shell/records/useReading.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useRights } from '../../shell/session/rights.ts';
import { DeadEnd } from '../DeadEnd.tsx';

/** Nothing can be sold here: the shop has no products yet, or none of them lies at this place. */
export function EmptyShelf() {
  const mayAddProducts = useRights('products').create;
  const mayAddStock = usePermissions().hasPermission('stockMovement', 'read');
  const { data: products, isPending } = useReading<unknown[]>('/products?limit=1');
  if (isPending) return null;
  return products?.length === 0 ? (
    <DeadEnd
      icon={Package}
      title="productPicker.noProducts"
      note="productPicker.noProductsNote"
      way={mayAddProducts && { to: '/products', text: 'productPicker.addProducts' }}
    />
  ) : (
    <DeadEnd
      icon={PackageOpen}
      title="productPicker.noStock"
      note="productPicker.noneNote"
      way={mayAddStock && { to: '/stock-movements', text: 'productPicker.addStock' }}
    />
  );
}
