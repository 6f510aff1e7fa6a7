import { Plus } from 'lucide-react';
import { ProductPicture } from '../../catalog/products/ProductPicture.tsx';
import type { OfferedPresentation, ProductChoice } from '../../catalog/records.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Dialog } from '../../shell/ui/Dialog.tsx';

interface PresentationChoiceDialogProps {
  product: ProductChoice;
  onChoose: (presentation: OfferedPresentation) => void;
  onClose: () => void;
}

/** Asks in which form a product is sold. */
export function PresentationChoiceDialog({ product, onChoose, onClose }: PresentationChoiceDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const unitFor = (count: number) =>
    product.inventoryUnit?.symbol || product.unit || t('sale.units', { count });
  return (
    <Dialog title={t('sale.presentations')} onClose={onClose}>
      <p className="note">{t('sale.presentationsNote', { name: product.name })}</p>
      {product.presentations?.map(presentation => (
        <button
          key={presentation.presentation_id}
          type="button"
          className="pick"
          onClick={() => onChoose(presentation)}
        >
          <ProductPicture product={product} />
          <span className="name">{presentation.name}</span>
          <span className="strong">{money(presentation.sale_price)}</span>
          <span className="marks note">
            {t('sale.equivalence', {
              count: presentation.equivalence_units,
              unit: unitFor(presentation.equivalence_units),
            })}
            {presentation.presentationUnit &&
              ` · ${t('sale.soldIn', { unit: presentation.presentationUnit.symbol })}`}
          </span>
          <Plus aria-hidden />
        </button>
      ))}
    </Dialog>
  );
}
