import type { Reading } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';
import { ProductPicker, type ProductPickerProps } from './ProductPicker.tsx';

interface ProductSheetProps extends Omit<ProductPickerProps, 'isCompact'> {
  /** Tells where the terminal stands. The sheet covers what the counter says when that cannot be read. */
  place: Reading<unknown>;
  onClose: () => void;
}

/** The products on a phone, where they have no room beside the order. */
export function ProductSheet({ place, onPick, onClose, ...shelf }: ProductSheetProps) {
  const { t } = useTexts();
  const title = (
    <>
      <small className="note">{t('productPicker.menu')}</small>
      {t('productPicker.title')}
    </>
  );
  return (
    <Dialog className="picker" title={title} onClose={onClose}>
      {place.error && shelf.locationId === undefined ? (
        <Failure of={place} />
      ) : (
        <ProductPicker
          {...shelf}
          isCompact
          onPick={product => {
            onClose();
            onPick(product);
          }}
        />
      )}
    </Dialog>
  );
}
