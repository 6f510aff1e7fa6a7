import { useQuery } from '@tanstack/react-query';
import { Package } from 'lucide-react';
import { memo, useDeferredValue, useMemo, useState } from 'react';
import { ProductPicture } from '../catalog/ProductsScreen.tsx';
import { request } from '../shell/api.ts';
import { plainText } from '../shell/plainText.ts';
import type { Product } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { SearchBox } from '../shell/ui/ListCard.tsx';
import { Badge, Empty, Failure, Skeleton } from '../shell/ui/Signs.tsx';

/** Nobody looks through more; a word in the search finds the others. */
const MOST_TILES = 60;

interface ProductPickerProps {
  locationId: number | undefined;
  isDisabled: boolean;
  onPick: (product: Product) => void;
}

export function ProductPicker({ locationId, isDisabled, onPick }: ProductPickerProps) {
  const { t } = useTexts();
  const [typed, type] = useState('');
  const [category, setCategory] = useState('');
  const text = useDeferredValue(plainText(typed));
  const products = useQuery({
    queryKey: ['/products', 'at', locationId],
    queryFn: async () => {
      const path = `/products/dropdown/all?location_id=${locationId}`;
      return (await request<Product[]>(path)).data.map(product => ({
        ...product,
        words: plainText(`${product.name} ${product.sku ?? ''}`),
      }));
    },
    enabled: locationId !== undefined,
    staleTime: 30_000,
  });
  const categories = useMemo(
    () => [...new Set(products.data?.flatMap(product => product.category?.name ?? []))].sort(),
    [products.data],
  );
  const found = useMemo(
    () =>
      products.data?.filter(
        product => product.words.includes(text) && (!category || product.category?.name === category),
      ),
    [products.data, text, category],
  );

  return (
    <section className="products" aria-label={t('sale.products')}>
      <div className="tools">
        <SearchBox search={{ typed, type, text }} label={t('sale.search')} />
        {categories.length > 0 && (
          <select
            className="input"
            aria-label={t('products.category')}
            value={category}
            onChange={event => setCategory(event.target.value)}
          >
            <option value="">{t('sale.allCategories')}</option>
            {categories.map(name => (
              <option key={name}>{name}</option>
            ))}
          </select>
        )}
      </div>
      {products.error && (
        <Failure
          message={products.error.message}
          isRetrying={products.isFetching}
          onRetry={() => products.refetch()}
        />
      )}
      {found?.length === 0 && (
        <Empty icon={Package} title={t('sale.noProducts')}>
          {t('sale.noProductsNote')}
        </Empty>
      )}
      <div className="tiles" aria-busy={products.isPending}>
        {products.isPending && [1, 2, 3, 4].map(key => <Skeleton key={key} width="100%" />)}
        {found?.slice(0, MOST_TILES).map(product => (
          <Tile key={product.product_id} product={product} isDisabled={isDisabled} onPick={onPick} />
        ))}
      </div>
    </section>
  );
}

interface TileProps extends Omit<ProductPickerProps, 'locationId'> {
  product: Product;
}

/** Drawn again only when it changes itself: there are many of them, and every press must be felt at once. */
const Tile = memo(({ product, isDisabled, onPick }: TileProps) => {
  const { t } = useTexts();
  const { name, sku, item_type, available_quantity } = product;
  return (
    <button type="button" className="tile" disabled={isDisabled} onClick={() => onPick(product)}>
      <ProductPicture product={product} />
      <span className="name">{name}</span>
      <span className="note">
        {sku && `[${sku}] `}
        {item_type === 'service' ? (
          <Badge tone="brand">{t('products.service')}</Badge>
        ) : (
          t('sale.available', { count: available_quantity })
        )}
      </span>
    </button>
  );
});
