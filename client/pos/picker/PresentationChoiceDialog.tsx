import { Plus } from 'lucide-react';
import type { OfferedPresentation, ProductChoice } from '../../catalog/catalogTypes.ts';
import { ProductPicture } from '../../catalog/products/ProductPicture.tsx';
import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { foldText } from '../../shell/values/foldText.ts';
import { type CartLine, newLine } from '../bill/cart.ts';

interface PresentationChoiceDialogProps {
  product: ProductChoice;
  /** Scanned or typed code. Marks the presentation that has it as its barcode. */
  code: string;
  onAdd: (line: CartLine) => void;
  onClose: () => void;
}

/** Asks in which presentation a product is sold. */
export function PresentationChoiceDialog({ product, code, onAdd, onClose }: PresentationChoiceDialogProps) {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  const contentOf = ({ equivalence_units: count, presentationUnit }: OfferedPresentation) => {
    const unit = product.inventoryUnit?.symbol || product.unit || t('sale.units', { count });
    const soldIn = presentationUnit && t('sale.soldIn', { unit: presentationUnit.symbol });
    return [t('sale.equivalence', { count, unit }), soldIn].filter(Boolean).join(' · ');
  };
  const isScanned = ({ barcode }: OfferedPresentation) => barcode && foldText(barcode) === code;
  return (
    <Dialog title={t('sale.presentations')} onClose={onClose}>
      <p className="note">{t('sale.presentationsNote', { name: product.name })}</p>
      {product.presentations?.map(presentation => (
        <button
          key={presentation.presentation_id}
          type="button"
          // A second press on the product may mean a single piece, but not a package.
          data-read-first={presentation.equivalence_units !== 1}
          data-read-next
          className="pick"
          onClick={() => {
            onClose();
            onAdd(newLine(product, presentation));
          }}
        >
          <ProductPicture product={product} />
          <span className="name">
            {presentation.name} {isScanned(presentation) && <Badge tone="brand">{t('sale.scanned')}</Badge>}
          </span>
          <span className="strong">{writePrice(presentation.sale_price)}</span>
          <span className="marks note">{contentOf(presentation)}</span>
          <Plus aria-hidden />
        </button>
      ))}
    </Dialog>
  );
}
