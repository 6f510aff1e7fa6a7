/*
 * Puts together the sale screen of one terminal and holds the little state that its parts share:
 * the open dialog and whether the tabs are shown. The sales in progress live in `tabs`; the cart
 * works on them, and picked products reach the cart through `pick`. Charging goes from the order
 * card to the checkout dialog, whose payments come back to `charge`, and a completed sale opens
 * its receipt. The hooks depend on each other in order: the counter gives the location and rights
 * that the cart needs, and picking needs the cart.
 */
import { useState } from 'react';
import { useParams } from 'react-router';
import { roleNamesOf } from '../shell/session/permissions.ts';
import { useSession } from '../shell/session/session.ts';
import { Failure } from '../shell/ui/Signs.tsx';
import { SaleTabBar } from './account/SaleTabBar.tsx';
import { requestsFor } from './account/saleRequests.ts';
import { useCharge } from './account/useCharge.ts';
import { useSaleTabs } from './account/useSaleTabs.ts';
import { CartLineRow } from './cart/CartLineRow.tsx';
import { fallsShort, lineKey } from './cart/cart.ts';
import { OrderCard } from './cart/OrderCard.tsx';
import { useCart } from './cart/useCart.ts';
import type { Payment } from './checkout/payments.ts';
import { ProductPicker } from './picker/ProductPicker.tsx';
import { usePicking } from './picker/usePicking.ts';
import { useCounter } from './register/register.ts';
import { useRegisterDoor } from './register/useRegisterDoor.ts';
import { type OpenDialog, SaleDialogs } from './SaleDialogs.tsx';
import { SaleHeader } from './SaleHeader.tsx';
import { isShared } from './split/splitGuests.ts';
import { TerminalSwitchBlockedDialog } from './TerminalSwitchBlockedDialog.tsx';
import { useTerminalSwitch } from './useTerminalSwitch.ts';
import './sale.css';

/** The counter: products on one side, what is being bought on the other. */
export default function PosSaleScreen() {
  const { terminalId = '' } = useParams();
  const user = useSession()?.user;
  // One state for all dialogs of `SaleDialogs`, so opening one replaces the other. The value also
  // carries what its dialog needs, such as the line or the sale id.
  const [open, setOpen] = useState<OpenDialog>();
  const [showsTabs, setShowsTabs] = useState(false);
  const close = () => setOpen(undefined);

  const counter = useCounter(terminalId);
  const { session, register, terminal } = counter;
  // Undefined until the terminal is loaded; charging is not possible before that.
  const locationId = terminal.data?.location_id;
  const mayDecrease = counter.may('cart.quantity.decrease');
  const openRegister = useRegisterDoor(counter, dialog => setOpen({ dialog }));

  const tabs = useSaleTabs(terminalId);
  const { active } = tabs;
  const cart = useCart({
    tabs,
    locationId,
    mayDecrease,
    onMeasure: line => setOpen({ dialog: 'volume', line }),
  });
  // The callback opens a dialog to choose among the presentations of a product. The same `pick` is
  // given to the picker and to the dialogs, so both add products in the same way.
  const pick = usePicking(cart, (product, presentations) =>
    setOpen({ dialog: 'presentations', product, presentations }),
  );
  // Runs with the stored sale and replaces whatever dialog is open by its receipt.
  const { isSending, send } = useCharge(tabs, ({ sale_id }) =>
    setOpen({ dialog: 'receipt', saleId: sale_id }),
  );
  const terminalSwitch = useTerminalSwitch({ tabs: tabs.tabs, register: register.data });

  // An attempt kept on the tab locks the cart even when nothing is being sent. The charge button
  // then sends that attempt again without the checkout, so the cart must not drift away from the
  // requests in it.
  const isLocked = isSending || active.attempt !== undefined;
  // A charge needs lines, a known location and an open session. It also waits while the cart is
  // verifying, and a single line that falls short blocks the whole sale.
  const mayCharge =
    cart.lines.length > 0 &&
    locationId !== undefined &&
    session !== undefined &&
    !cart.isVerifying &&
    !cart.lines.some(fallsShort);
  // Clearing takes away quantities, so it needs the right to decrease them. The header and the
  // dialog for a blocked terminal switch get the same value, so the conditions hold in both
  // places.
  const clear = cart.mayClear && mayDecrease && !isLocked ? cart.clear : undefined;
  // True for a restored sale whose payment was still pending; its lines get no handler for
  // sharing.
  const isOnCredit = active.restoreMovement?.payment_status === 'PENDING';
  // Null means that the location cannot be known because the terminal failed to load, undefined
  // that it is still loading. A location that is already known wins over a later error.
  const shelf = { locationId: locationId ?? (terminal.isError ? null : undefined), isDisabled: isLocked };

  // The checkout is closed before sending, so that closing cannot remove the receipt dialog that
  // `send` opens afterwards. The tab is read at this moment instead of using `active` from the
  // last render.
  const charge = (payments: Payment[]) => {
    close();
    const tab = tabs.readActive();
    const place = { location_id: locationId, terminal_id: Number(terminalId) };
    return send(tab, { requests: requestsFor(tab, place, payments) });
  };

  return (
    <div className="sale">
      <SaleHeader
        accounts={tabs.tabs.length}
        showsTabs={showsTabs}
        isRegisterOpen={session !== undefined}
        isBusy={isSending}
        onToggleTabs={() => setShowsTabs(!showsTabs)}
        onAddTab={() => {
          // The new tab is added and the bar is opened with it, so that the user sees where the
          // other accounts are.
          tabs.add();
          setShowsTabs(true);
        }}
        onRegister={openRegister}
        onClear={clear}
      />
      <OrderCard
        tab={active}
        isSending={isSending}
        mayCharge={mayCharge}
        onCharge={() => (active.attempt ? send(active, active.attempt) : setOpen({ dialog: 'checkout' }))}
        onAddProducts={() => setOpen({ dialog: 'products' })}
        above={
          <>
            {showsTabs && <SaleTabBar {...tabs} />}
            {register.error && !register.data && (
              <Failure
                message={register.error.message}
                isRetrying={register.isFetching}
                onRetry={() => register.refetch()}
              />
            )}
          </>
        }
      >
        {cart.lines.map(line => (
          <CartLineRow
            key={`${active.id}:${lineKey(line)}`}
            line={line}
            cart={cart}
            isDisabled={isLocked}
            mayDecrease={mayDecrease}
            mayChangePrice={user !== undefined && roleNamesOf(user).includes('admin')}
            isShared={isShared(active, line)}
            onMeasure={() => setOpen({ dialog: 'volume', line })}
            onShare={isOnCredit ? undefined : () => setOpen({ dialog: 'split', line })}
          />
        ))}
      </OrderCard>
      <ProductPicker {...shelf} onPick={pick} />

      {open && (
        <SaleDialogs
          {...{ open, terminalId, counter, tabs, cart, shelf }}
          onPick={pick}
          onCharge={charge}
          onClose={close}
        />
      )}
      {terminalSwitch.blocked && (
        <TerminalSwitchBlockedDialog
          blocked={terminalSwitch.blocked}
          onClear={clear}
          onClose={terminalSwitch.dismiss}
        />
      )}
    </div>
  );
}
