import { useTexts } from '../../shell/texts/useTexts.ts';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { ProductPicker, type ProductPickerProps } from './ProductPicker.tsx';

interface ProductSheetProps extends Omit<ProductPickerProps, 'isCompact'> {
  onClose: () => void;
}

/** The products on a phone, where they have no room beside the order. */
export function ProductSheet({ onPick, onClose, ...shelf }: ProductSheetProps) {
  const { t } = useTexts();
  const title = (
    <>
      <small className="note">{t('productPicker.menu')}</small>
      {t('productPicker.title')}
    </>
  );
  return (
    <Dialog className="picker" title={title} onClose={onClose}>
      <ProductPicker
        {...shelf}
        isCompact
        onPick={product => {
          onClose();
          onPick(product);
        }}
      />
    </Dialog>
  );
}
