import { useCallback, useState } from 'react';
import { useParams } from 'react-router';
import type { ProductChoice } from '../../catalog/records.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { roleNamesOf } from '../../shell/session/permissions.ts';
import { useSession } from '../../shell/session/session.ts';
import { Failure } from '../../shell/ui/Signs.tsx';
import { SaleTabBar } from '../account/SaleTabBar.tsx';
import { requestsFor } from '../account/saleRequests.ts';
import { useCharge } from '../account/useCharge.ts';
import { useReopenedSale } from '../account/useReopenedSale.ts';
import { useSaleTabs } from '../account/useSaleTabs.ts';
import { fallsShort } from '../bill/cart.ts';
import { savesAtOnce, settle } from '../bill/payments.ts';
import { isFixed, isOnCredit, type Payment } from '../bill/posTab.ts';
import { isShared } from '../bill/splitGuests.ts';
import { CartLineRow } from '../cart/CartLineRow.tsx';
import { OrderCard } from '../cart/OrderCard.tsx';
import { useCart } from '../cart/useCart.ts';
import { usePicking } from '../cart/usePicking.ts';
import { ChangeDue } from '../checkout/ChangeDue.tsx';
import { ProductPicker } from '../picker/ProductPicker.tsx';
import { ClosedRegister } from '../register/ClosedRegister.tsx';
import { GoneTerminal } from '../register/GoneTerminal.tsx';
import { useCounter } from '../register/register.ts';
import { SaleDialogs } from './SaleDialogs.tsx';
import { SaleHeader } from './SaleHeader.tsx';
import { TerminalSwitchBlockedDialog } from './TerminalSwitchBlockedDialog.tsx';
import { useDoublePress } from './useDoublePress.ts';
import { useOpenDialog } from './useOpenDialog.ts';
import { useRegisterDoor } from './useRegisterDoor.ts';
import { useTerminalSwitch } from './useTerminalSwitch.ts';
import '../sale.css';

/** The counter: products on one side, what is being bought on the other. */
export default function PosSaleScreen() {
  const { terminalId = '' } = useParams();
  const user = useSession()?.user;
  const money = useMoney();
  const [showsTabs, setShowsTabs] = useState(false);

  const counter = useCounter(terminalId);
  const { session, locationId, reading } = counter;
  const mayDecrease = counter.may('cart.quantity.decrease');
  const tabs = useSaleTabs(terminalId);
  const { active } = tabs;
  const { restoreMovement } = active;
  const reopened = useReopenedSale(tabs);
  const { open, show, close } = useOpenDialog(active);
  const openRegister = useRegisterDoor(counter, show);
  const cart = useCart({
    tabs,
    locationId,
    mayDecrease,
    onMeasure: line => show({ dialog: 'volume', line }),
  });
  const putIn = usePicking(cart, (product, presentations) =>
    show({ dialog: 'presentations', product, presentations }),
  );
  // The customer may still wait for it when the receipt is closed; the next one begins a new order.
  const [changeDue, setChangeDue] = useState(0);
  const pick = useCallback(
    (product: ProductChoice) => {
      setChangeDue(0);
      putIn(product);
    },
    [putIn],
  );
  const { isSending, send } = useCharge(
    tabs,
    session?.session?.session_id,
    (sale, { changeDue: change = 0 }) => {
      setChangeDue(change);
      show({ dialog: 'receipt', saleId: sale.sale_id, changeDue: change });
    },
  );
  const terminalSwitch = useTerminalSwitch(tabs.tabs, counter);
  const guardPresses = useDoublePress();

  const isLocked = isSending || isFixed(active);
  const isSaved = savesAtOnce(active, counter.methods, money);
  const mayCharge =
    cart.lines.length > 0 &&
    typeof locationId === 'number' &&
    (session !== undefined || isSaved) &&
    (!restoreMovement || restoreMovement.received !== undefined) &&
    !cart.isVerifying &&
    !cart.lines.some(fallsShort);
  const clear = cart.mayClear && mayDecrease && !isLocked ? cart.clear : undefined;
  const shelf = { locationId, isDisabled: isLocked };

  const charge = (payments: Payment[], change = 0) => {
    close();
    // Kept with the account: the answer may be lost, and the customer still waits.
    if (!tabs.update(active.id, { changeDue: change })) return;
    const tab = tabs.readActive();
    const place = { location_id: locationId, terminal_id: Number(terminalId) };
    return send(tab, requestsFor(tab, place, payments));
  };

  return (
    <div className="sale" onClickCapture={guardPresses}>
      <SaleHeader
        accounts={tabs.tabs.length}
        showsTabs={showsTabs}
        isRegisterOpen={session !== undefined}
        isBusy={isSending}
        onToggleTabs={() => setShowsTabs(!showsTabs)}
        onAddTab={() => {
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
        onCharge={() => {
          setChangeDue(0);
          if (active.attempt) send(active, active.attempt.requests);
          else if (isSaved) charge(settle(active, counter.methods, money).payments);
          else show({ dialog: 'checkout' });
        }}
        onDivide={() => show({ dialog: 'checkout' })}
        onAddProducts={() => show({ dialog: 'products' })}
        above={
          <>
            {showsTabs && <SaleTabBar {...tabs} mayDecrease={mayDecrease} />}
            <ChangeDue amount={changeDue} />
            {counter.isGone && <GoneTerminal />}
            {reading.error && !reading.data && !counter.isGone && <Failure of={reading} />}
            {reopened.error && !reopened.data && <Failure of={reopened} />}
            {counter.isReady && !session && (
              <ClosedRegister
                mayOpen={counter.may('session.open')}
                onOpen={openRegister}
                onLookAgain={reading.refetch}
              />
            )}
          </>
        }
      >
        {cart.lines.map(line => (
          <CartLineRow
            key={`${active.id}:${line.key}`}
            line={line}
            cart={cart}
            isDisabled={isLocked}
            mayDecrease={mayDecrease}
            mayChangePrice={user !== undefined && roleNamesOf(user).includes('admin')}
            isShared={isShared(active, line)}
            onMeasure={() => show({ dialog: 'volume', line })}
            // What a saved sale has sold is paid.
            onShare={
              isOnCredit(active) || line.restored_quantity ? undefined : () => show({ dialog: 'split', line })
            }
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
