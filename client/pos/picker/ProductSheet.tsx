import { useTexts } from '../../shell/texts/useTexts.ts';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';
import type { Cart } from '../cart/useCart.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { ProductPicker } from './ProductPicker.tsx';

interface ProductSheetProps {
  terminalState: TerminalState;
  cart: Cart;
  onClose: () => void;
}

/** Dialog with the products, for phones, which have no room for them beside the order. */
export function ProductSheet({ terminalState, cart, onClose }: ProductSheetProps) {
  const { t } = useTexts();
  const { locationId, reading } = terminalState;
  const title = (
    <>
      <span className="unseen">{t('productPicker.sheet')}</span>
      <span aria-hidden>
        <small className="note">{t('productPicker.menu')}</small>
        {t('productPicker.title')}
      </span>
    </>
  );
  return (
    <Dialog className="picker" title={title} onClose={onClose}>
      {/* Repeated here, because the dialog covers the same message on the sale screen. */}
      {reading.error && locationId === undefined ? (
        <Failure of={reading} />
      ) : (
        <ProductPicker
          isCompact
          locationId={locationId}
          isDisabled={cart.isLocked}
          onPick={(product, code) => {
            onClose();
            cart.pick(product, code);
          }}
        />
      )}
    </Dialog>
  );
}
