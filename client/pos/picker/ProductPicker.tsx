import { Package } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty, Failure, Skeleton } from '../../shell/ui/Signs.tsx';
import { CategoryFilter } from './CategoryFilter.tsx';
import { EmptyShelf } from './EmptyShelf.tsx';
import { PickRow, type PickRowProps, Tile } from './pickerItems.tsx';
import { useProductFilter } from './useProductFilter.ts';
import './picker.css';

const WAITING = Array.from({ length: 12 }, (_, index) => index);

export interface ProductPickerProps extends Omit<PickRowProps, 'product'> {
  /** None while nobody knows where the terminal stands; null when nobody will. */
  locationId: number | null | undefined;
  /** A list for a phone in place of the tiles. */
  isCompact?: boolean;
}

/** What can be sold here; a press sells it. */
export function ProductPicker({ locationId, isCompact = false, isDisabled, onPick }: ProductPickerProps) {
  const { t } = useTexts();
  const { shelf, list, search, found, end, isNarrowed, ...filter } = useProductFilter(locationId);
  const Item = isCompact ? PickRow : Tile;
  return (
    <section className="products" aria-label={t('sale.products')}>
      <div className="tools">
        <SearchBox search={search} label={t('productPicker.search')} />
        <CategoryFilter {...filter} isCompact={isCompact} />
      </div>
      {locationId === null && <Empty icon={Package} title={t('productPicker.noLocation')} />}
      {shelf.error && !found && <Failure of={shelf} />}
      {found?.length === 0 &&
        (isNarrowed ? <Empty icon={Package} title={t('productPicker.none')} /> : <EmptyShelf />)}
      <div ref={list} className={isCompact ? 'picks' : 'tiles'} aria-busy={shelf.isLoading}>
        {shelf.isPending && locationId !== null && WAITING.map(key => <Skeleton key={key} width="100%" />)}
        {found?.map(product => (
          <Item key={product.product_id} product={product} isDisabled={isDisabled} onPick={onPick} />
        ))}
        {end}
      </div>
    </section>
  );
}
