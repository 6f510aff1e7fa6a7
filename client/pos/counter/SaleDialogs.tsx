import { useOutboxEntries } from '../../shell/outbox/outboxEntries.ts';
import type { Charge } from '../account/saleRequests.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isShared, totalPaidByGuests } from '../bill/splitGuests.ts';
import type { Cart } from '../cart/useCart.ts';
import { VolumeCalculatorDialog } from '../cart/VolumeCalculatorDialog.tsx';
import { CheckoutDialog } from '../checkout/CheckoutDialog.tsx';
import { PresentationChoiceDialog } from '../picker/PresentationChoiceDialog.tsx';
import { ProductSheet } from '../picker/ProductSheet.tsx';
import { ReceiptPrintDialog } from '../receipt/ReceiptPrintDialog.tsx';
import { CloseRegisterDialog } from '../register/CloseRegisterDialog.tsx';
import { OpenRegisterDialog } from '../register/OpenRegisterDialog.tsx';
import type { TerminalState } from '../register/useTerminalState.ts';
import { SplitGuestsDialog } from '../split/SplitGuestsDialog.tsx';
import { SplitProductDialog } from '../split/SplitProductDialog.tsx';
import type { OpenDialog } from './useOpenDialog.ts';

interface SaleDialogsProps {
  open: OpenDialog;
  terminalId: string;
  /** True if the screen is open for a single account of another till. */
  isOtherTill: boolean;
  terminalState: TerminalState;
  tabs: SaleTabs;
  cart: Cart;
  onCharge: (charge: Charge) => void;
  onClose: () => void;
}

/** The open dialog of the sale screen. There is one at a time. */
export function SaleDialogs(props: SaleDialogsProps) {
  const { open, terminalId, isOtherTill, terminalState, tabs, cart, onCharge, onClose } = props;
  const { session, methods, may } = terminalState;
  const billProps = { bill: tabs.active, methods, onEdit: tabs.edit, onClose };
  const unanswered = useOutboxEntries()
    .filter(({ account, fate }) => account?.terminalId === terminalId && fate.state !== 'stored')
    .map(({ title }) => title);
  const paidByGuests = tabs.all.reduce((sum, tab) => sum + totalPaidByGuests(tab), 0);
  switch (open.dialog) {
    case 'opening':
      return <OpenRegisterDialog terminalId={terminalId} opened={session} onClose={onClose} />;
    case 'closing':
      return <CloseRegisterDialog {...{ ...open, opened: session, paidByGuests, unanswered, onClose }} />;
    case 'products':
      return <ProductSheet {...{ terminalState, cart, onClose }} />;
    case 'presentations':
      return <PresentationChoiceDialog {...open} onAdd={cart.add} onClose={onClose} />;
    case 'volume':
      return <VolumeCalculatorDialog opened={open.line} isAdded={open.isAdded} {...{ cart, onClose }} />;
    case 'split':
      return isShared(tabs.active, open.line) ? (
        <SplitGuestsDialog {...billProps} />
      ) : (
        <SplitProductDialog {...billProps} line={open.line} />
      );
    case 'checkout':
      return (
        <CheckoutDialog
          {...billProps}
          cart={cart}
          otherTill={isOtherTill ? terminalState.name : undefined}
          maySellOnCredit={may('sale.credit.create')}
          onCharge={onCharge}
        />
      );
    case 'receipt':
      return <ReceiptPrintDialog {...open} onClose={onClose} />;
  }
}
