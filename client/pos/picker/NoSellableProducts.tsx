import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { Package, PackageOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { isAnswered, type useSearchField, withQuery } from '../../shell/records/lists.ts';
import { refetchData, useApiQuery } from '../../shell/records/useApiQuery.ts';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Empty, Failure } from '../../shell/ui/Signs.tsx';
import { EmptyStateWithLink } from '../EmptyStateWithLink.tsx';

/** Empty state for a location without products to sell: the shop has none yet, or none of them is in stock there. */
export function NoSellableProducts() {
  const mayAddProducts = useRights('products').create;
  const { data: products, isPending } = useApiQuery<unknown[]>('/products?limit=1');
  if (isPending) return null;
  return products?.length === 0 ? (
    <EmptyStateWithLink
      icon={Package}
      title="productPicker.noProducts"
      note="productPicker.noProductsNote"
      link={mayAddProducts && { to: '/products', text: 'productPicker.addProducts' }}
    />
  ) : (
    <NoStock />
  );
}

interface NoSearchResultsProps {
  search: ReturnType<typeof useSearchField>;
  shelf: UseQueryResult<readonly ProductChoice[]>;
}

/**
 * Empty state of a search. Names matching products that are only out of stock, so that they are not created again. The
 * list of sellable products is read again before: the goods may have arrived since.
 */
export function NoSearchResults({ search: { typed, text }, shelf }: NoSearchResultsProps) {
  const { t } = useTexts();
  const address = withQuery('/products', { search: text, limit: 5 });
  const stored = useQuery({
    queryKey: [address, 'not on the shelf'],
    queryFn: async () => {
      await refetchData(shelf);
      return (await request<ProductChoice[]>(address)).data;
    },
    enabled: text !== '',
  });
  if (typed.trim() !== text) return null;
  if (text !== '' && !isAnswered(stored)) return stored.error && <Failure of={stored} />;
  const missing = (stored.data ?? []).filter(
    ({ product_id }) => !shelf.data?.some(product => product.product_id === product_id),
  );
  if (missing.length === 0) return <Empty icon={Package} title={t('productPicker.none')} />;
  return <NoStock>{missing.map(({ name }) => name).join(', ')}</NoStock>;
}

function NoStock({ children }: { children?: ReactNode }) {
  const mayAddStock = usePermissions().hasPermission('stockMovement', 'read');
  return (
    <EmptyStateWithLink
      icon={PackageOpen}
      title="productPicker.noStock"
      note="productPicker.noneNote"
      link={mayAddStock && { to: '/stock-movements', text: 'productPicker.addStock' }}
    >
      {children}
    </EmptyStateWithLink>
  );
}
