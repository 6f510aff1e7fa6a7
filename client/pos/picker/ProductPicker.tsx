import { Package } from 'lucide-react';
import { useCallback, useDeferredValue, useMemo, useRef, useState } from 'react';
import type { ProductChoice } from '../../catalog/catalog.ts';
import { useSearchField } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty, Failure, Skeleton } from '../../shell/ui/Signs.tsx';
import { useDrawnRows } from '../../shell/ui/useDrawnRows.tsx';
import { plainText } from '../../shell/values/plainText.ts';
import { CategoryFilter } from './CategoryFilter.tsx';
import { EmptyShelf, NotOnShelf } from './EmptyShelf.tsx';
import { PickRow, type PickRowProps, Tile } from './pickerItems.tsx';
import { useShelf } from './shelf.ts';
import './picker.css';

const WAITING = Array.from({ length: 12 }, (_, index) => index);

interface ProductPickerProps extends Omit<PickRowProps, 'product'> {
  /** None while nobody knows where the terminal stands; null when nobody will. */
  locationId: number | null | undefined;
  /** A list for a phone in place of the tiles. */
  isCompact?: boolean;
}

function categoriesOf(products: readonly ProductChoice[]) {
  const names = products.map(product => product.category?.name ?? '');
  return [...new Set(names)].filter(Boolean).sort((a, b) => a.localeCompare(b));
}

/** What can be sold here, narrowed by a word and a category; a press sells it. */
export function ProductPicker({ locationId, isCompact = false, isDisabled, onPick }: ProductPickerProps) {
  const { t } = useTexts();
  const shelf = useShelf(locationId);
  const search = useSearchField();
  const [category, choose] = useState('');
  const categories = useMemo(() => categoriesOf(shelf.data ?? []), [shelf.data]);
  // With its last piece a category goes from the choice, and would hide all the others out of sight.
  if (category && !categories.includes(category)) choose('');
  const text = useDeferredValue(plainText(search.typed));
  const found = useMemo(
    () =>
      shelf.data?.filter(
        product => product.words.includes(text) && (!category || product.category?.name === category),
      ),
    [shelf.data, text, category],
  );
  const { drawn, end } = useDrawnRows(found, { search: `${category}\n${text}` });
  // Another search begins at the top.
  const list = useRef<HTMLDivElement>(null);
  const fromTheTop = (set: (value: string) => void) => (value: string) => {
    list.current?.scrollTo(0, 0);
    set(value);
  };
  // The tiles keep one function for good, which does what the screen would do now.
  const latest = useRef(onPick);
  latest.current = onPick;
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
        (text || category ? <NotOnShelf search={search} shelf={shelf.data ?? []} /> : <EmptyShelf />)}
      <div ref={list} className={isCompact ? 'picks' : 'tiles'} aria-busy={shelf.isLoading}>
        {shelf.isPending && locationId !== null && WAITING.map(key => <Skeleton key={key} width="100%" />)}
        {drawn?.map(product => (
          <Item key={product.product_id} product={product} isDisabled={isDisabled} onPick={pick} />
        ))}
        {end}
      </div>
    </section>
  );
}
