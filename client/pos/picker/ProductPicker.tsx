import { Package } from 'lucide-react';
import { useCallback, useDeferredValue, useMemo, useRef, useState } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { useSearchField } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty, Failure, Skeleton } from '../../shell/ui/Signs.tsx';
import { useInfiniteScroll } from '../../shell/ui/useInfiniteScroll.tsx';
import { exactMatchesFirst } from '../../shell/values/exactMatchesFirst.ts';
import { foldText } from '../../shell/values/foldText.ts';
import { CategoryFilter } from './CategoryFilter.tsx';
import { NoSearchResults, NoSellableProducts, SoldOutNotice } from './NoSellableProducts.tsx';
import { PickRow, type PickRowProps, Tile } from './pickerItems.tsx';
import { isSoldOut } from './sellableProductChanges.ts';
import { usePressAtBeep } from './usePressAtBeep.ts';
import { useSellableProducts } from './useSellableProducts.ts';
import { useSteadyOrder } from './useSteadyOrder.ts';
import './picker.css';

const SKELETON_KEYS = Array.from({ length: 12 }, (_, index) => index);

interface ProductPickerProps extends Pick<PickRowProps, 'isDisabled'> {
  /** Location of the terminal. Undefined until it is read; null if the terminal is gone. */
  locationId: number | null | undefined;
  /** Shows a list instead of tiles, for phones. */
  isCompact?: boolean;
  /** `code` is the text of the search, which may be the barcode of a package. */
  onPick: (product: ProductChoice, code: string) => void;
}

function categoriesOf(products: readonly ProductChoice[]) {
  const names = products.map(product => product.category?.name ?? '');
  return [...new Set(names)].filter(Boolean).sort((a, b) => a.localeCompare(b));
}

/** The only product with exactly this code. */
function findByCode<Product extends { codes: readonly string[] }>(
  products: readonly Product[],
  code: string,
) {
  const [product, ...others] = products.filter(({ codes }) => codes.includes(code));
  return others.length > 0 ? undefined : product;
}

/** Products that can be sold at a location, with search and category filter. Pressing one adds it to the order. */
export function ProductPicker({ locationId, isCompact = false, isDisabled, onPick }: ProductPickerProps) {
  const { t } = useTexts();
  const shelf = useSellableProducts(locationId);
  const search = useSearchField();
  const [category, choose] = useState('');
  const text = useDeferredValue(foldText(search.typed));
  const products = useSteadyOrder(shelf.data, `${locationId}\n${category}\n${text}`);
  const categories = useMemo(() => categoriesOf(products ?? []), [products]);
  // A category disappears from the filter with its last product. Still selected, it would hide all other products.
  if (category && !categories.includes(category)) choose('');
  const found = useMemo(() => {
    const isInCategory = (product: ProductChoice) => !category || product.category?.name === category;
    // A code finds its product in any category, because a scanner does not know which one is selected.
    const matching = products?.filter(
      product => product.codes.includes(text) || (product.searchText.includes(text) && isInCategory(product)),
    );
    return matching && exactMatchesFirst(matching, text, ({ codes }) => codes);
  }, [products, text, category]);
  const { drawn, end } = useInfiniteScroll(found, { search: `${category}\n${text}` });
  // A new search or category scrolls to the top.
  const list = useRef<HTMLDivElement>(null);
  const fromTheTop = (set: (value: string) => void) => (value: string) => {
    list.current?.scrollTo(0, 0);
    set(value);
  };
  const typed = foldText(search.typed);
  const scanned = findByCode(shelf.data ?? [], typed);
  const pressAtBeep = usePressAtBeep({
    isOutdated: scanned !== undefined && text !== typed,
    onPick: product => onPick(product, typed),
    onPickScanned(pressed) {
      const isPressed = ({ product_id }: ProductChoice) => product_id === pressed?.product_id;
      const product = scanned ?? shelf.data?.find(each => isPressed(each) && each.searchText.includes(typed));
      if (product && !isDisabled) onPick(product, typed);
    },
  });
  // The function for the tiles never changes, so that they do not render again, but calls the latest `onPick`.
  const latest = useRef(pressAtBeep.pick);
  latest.current = pressAtBeep.pick;
  const pick = useCallback((product: ProductChoice) => latest.current(product), []);
  const Item = isCompact ? PickRow : Tile;
  return (
    <section className="products" aria-label={t('sale.products')}>
      <div className="tools">
        <SearchBox search={{ ...search, type: fromTheTop(search.type) }} label={t('productPicker.search')} />
        <CategoryFilter {...{ categories, category, isCompact }} choose={fromTheTop(choose)} />
      </div>
      {locationId === null && <Empty icon={Package} title={t('productPicker.noLocation')} />}
      {shelf.error && !found && <Failure of={shelf} />}
      {found?.length === 0 &&
        (text || category ? <NoSearchResults search={search} shelf={shelf} /> : <NoSellableProducts />)}
      {text && found?.[0] && !found[0].codes.includes(text) && (
        <SoldOutNotice search={search} shelf={shelf} />
      )}
      <div
        ref={list}
        className={isCompact ? 'picks' : 'tiles'}
        aria-busy={shelf.isLoading}
        {...pressAtBeep.listeners}
      >
        {shelf.isPending &&
          locationId !== null &&
          SKELETON_KEYS.map(key => <Skeleton key={key} width="100%" />)}
        {drawn?.map(product => (
          <Item
            key={product.product_id}
            product={product}
            isDisabled={isDisabled || isSoldOut(product)}
            onPick={pick}
          />
        ))}
        {end}
      </div>
    </section>
  );
}
