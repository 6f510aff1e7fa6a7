/*
 * Maps the state of the open dialog to its component and hands each one the part of the screen's
 * state that it needs. The kind of dialog selects the case, and the data stored with it, such as a
 * line or a sale id, becomes props. Changes go back through the cart, the edit function of the
 * accounts or onCharge, and closing goes through onClose. A new kind of dialog needs a case here,
 * since without one nothing would be displayed.
 */
import type { Charge } from '../account/saleRequests.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isShared } from '../bill/splitGuests.ts';
import type { Cart } from '../cart/useCart.ts';
import { VolumeCalculatorDialog } from '../cart/VolumeCalculatorDialog.tsx';
import { CheckoutDialog } from '../checkout/CheckoutDialog.tsx';
import { PresentationChoiceDialog } from '../picker/PresentationChoiceDialog.tsx';
import { ProductSheet } from '../picker/ProductSheet.tsx';
import { ReceiptPrintDialog } from '../receipt/ReceiptPrintDialog.tsx';
import { CloseRegisterDialog } from '../register/CloseRegisterDialog.tsx';
import { OpenRegisterDialog } from '../register/OpenRegisterDialog.tsx';
import { UnsettledAccounts } from '../register/UnsettledAccounts.tsx';
import type { TerminalState } from '../register/useTerminalState.ts';
import { SplitGuestsDialog } from '../split/SplitGuestsDialog.tsx';
import { SplitProductDialog } from '../split/SplitProductDialog.tsx';
import { readNearestTill } from '../till.ts';
import type { OpenDialog } from './useOpenDialog.ts';

interface SaleDialogsProps {
  open: OpenDialog;
  terminalId: string;
  /** Says where money and goods belong if the screen is open for a single account of another till. */
  otherTillNote: string | undefined;
  terminalState: TerminalState;
  tabs: SaleTabs;
  cart: Cart;
  onCharge: (charge: Charge) => void;
  onClose: () => void;
}

/** The open dialog of the sale screen. There is one at a time. */
export function SaleDialogs(props: SaleDialogsProps) {
  const { open, terminalId, otherTillNote, terminalState, tabs, cart, onCharge, onClose } = props;
  const { session, methods, may } = terminalState;
  // Bill and edit function both refer to the selected account. They stay in step because
  // useOpenDialog closes such a dialog as soon as another account is selected.
  const billProps = { bill: tabs.active, methods, onEdit: tabs.edit, onClose };
  switch (open.dialog) {
    case 'opening':
      return (
        <OpenRegisterDialog
          terminalId={terminalId}
          opened={session}
          // The till of this device may have its sale screen in another window.
          otherTillNote={readNearestTill() === terminalId ? undefined : otherTillNote}
          onClose={onClose}
        />
      );
    // The id is the session for which the dialog was opened, while session is the present one, so
    // the two differ once the register has been closed or opened again meanwhile.
    case 'closing':
      return (
        <CloseRegisterDialog sessionId={open.sessionId} opened={session} onClose={onClose}>
          <UnsettledAccounts terminalId={terminalId} accounts={tabs.all} />
        </CloseRegisterDialog>
      );
    case 'products':
      return <ProductSheet {...{ terminalState, cart, onClose }} />;
    case 'presentations':
      return <PresentationChoiceDialog {...open} onAdd={cart.add} onClose={onClose} />;
    case 'volume':
      return <VolumeCalculatorDialog opened={open.line} isAdded={open.isAdded} {...{ cart, onClose }} />;
    // A line that is already shared among guests leads to the division of the whole bill; any
    // other line is split by itself.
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
          otherTillNote={otherTillNote}
          maySellOnCredit={may('sale.credit.create')}
          onCharge={onCharge}
        />
      );
    // Uses only the data stored with the dialog: after a sale, the selected account may already be
    // the next order.
    case 'receipt':
      return <ReceiptPrintDialog {...open} onClose={onClose} />;
  }
}
