import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { Package, PackageOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { codesOf } from '../../catalog/productCodes.ts';
import { isAnswered, type useSearchField, withQuery } from '../../shell/records/lists.ts';
import { refetchData, useApiQuery } from '../../shell/records/useApiQuery.ts';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Empty, Failure, Notice } from '../../shell/ui/Signs.tsx';
import { foldText } from '../../shell/values/foldText.ts';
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

interface SearchProps {
  search: ReturnType<typeof useSearchField>;
  shelf: UseQueryResult<readonly ProductChoice[]>;
}

/** Products of the catalog that match the search, but are out of stock at the location. Those with its code come first. */
function useMissingProducts({ search: { text }, shelf }: SearchProps) {
  const address = withQuery('/products', { search: text, limit: 5 });
  const isMissing = ({ product_id }: ProductChoice) =>
    !shelf.data?.some(product => product.product_id === product_id);
  const stored = useQuery({
    queryKey: [address, 'not on the shelf'],
    queryFn: async () => {
      const { data } = await request<ProductChoice[]>(address);
      // The goods may have arrived since the list of sellable products was read.
      if (data.some(isMissing)) await refetchData(shelf);
      return data;
    },
    enabled: text !== '',
  });
  return { stored, missing: stored.data?.filter(isMissing) ?? [] };
}

/**
 * Names the products with exactly the searched code that are sold out. The other results only contain this code, and one
 * of them would be sold instead.
 */
export function SoldOutNotice(props: SearchProps) {
  const { t } = useTexts();
  const code = foldText(props.search.typed);
  const { stored, missing } = useMissingProducts(props);
  const soldOut = missing.filter(product => codesOf(product).includes(code));
  if (soldOut.length === 0 || !isAnswered(stored)) return null;
  const names = soldOut.map(({ name }) => name).join(', ');
  return <Notice tone="warn">{t('productPicker.soldOut', { names })}</Notice>;
}

/** Empty state of a search. Names matching products that are only out of stock, so that they are not created again. */
export function NoSearchResults(props: SearchProps) {
  const { t } = useTexts();
  const { typed, text } = props.search;
  const { stored, missing } = useMissingProducts(props);
  if (typed.trim() !== text) return null;
  if (text !== '' && !isAnswered(stored)) return stored.error && <Failure of={stored} />;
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
