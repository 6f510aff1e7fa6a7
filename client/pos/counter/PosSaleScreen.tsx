/*
 * Ties the accounts of one terminal, its register state, the cart and the charging of sales
 * together on one page. The route parameter selects the terminal; hooks read its accounts and
 * register state, which in turn feed the cart, the lock and the charge button. A charge starts
 * from that button or from the checkout dialog, passes through chargeActive, becomes an outbox
 * entry and goes to useCharge, whose onSold shows the change and opens the receipt. Scanner, cart,
 * register prompt and sale share one dialog state, so a dialog opened by one of them replaces the
 * one before.
 */
import { useEffect, useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { forAccount } from '../../operations/openSaleScreen.ts';
import { OutboxNotice } from '../../shell/outbox/OutboxNotice.tsx';
import { createEntry } from '../../shell/outbox/outboxEntries.ts';
import { OutdatedNotice } from '../../shell/records/OutdatedNotice.tsx';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Failure, Notice } from '../../shell/ui/Signs.tsx';
import { migrateAccounts } from '../account/migrateAccounts.ts';
import { OldChangesNotice } from '../account/OldChangesNotice.tsx';
import { SaleTabBar, type TabRow } from '../account/SaleTabBar.tsx';
import { type Charge, saleRequest } from '../account/saleRequests.ts';
import { useCharge } from '../account/useCharge.ts';
import { useReopenedSale } from '../account/useReopenedSale.ts';
import { useSaleTabs } from '../account/useSaleTabs.ts';
import { settle } from '../bill/payments.ts';
import { chargeButtonOf } from '../cart/chargeButton.ts';
import { OrderCard } from '../cart/OrderCard.tsx';
import { useCart } from '../cart/useCart.ts';
import { ProductPicker } from '../picker/ProductPicker.tsx';
import { GoneTerminal } from '../register/GoneTerminal.tsx';
import { RegisterClosedNotice } from '../register/RegisterClosedNotice.tsx';
import { useTerminalState } from '../register/useTerminalState.ts';
import { rememberTillOfDevice } from '../till.ts';
import { useManualSteps } from '../useManualSteps.ts';
import { SaleDialogs } from './SaleDialogs.tsx';
import { SaleHeader } from './SaleHeader.tsx';
import { TerminalSwitchBlockedDialog } from './TerminalSwitchBlockedDialog.tsx';
import { useChangeDue } from './useChangeDue.ts';
import { useOpenDialog } from './useOpenDialog.ts';
import { useOtherTill } from './useOtherTill.ts';
import { useOtherTillNote } from './useOtherTillNote.ts';
import { useRegisterPrompt } from './useRegisterPrompt.ts';
import { useScanner } from './useScanner.ts';
import { useVisit } from './useVisit.ts';
import '../sale.css';

/** Sale screen of a terminal: the order on one side, the products on the other. */
export default function PosSaleScreen() {
  const { terminalId = '' } = useParams();
  const navigate = useNavigate();
  const { t } = useTexts();
  const money = useMoney();
  const manualStepsOf = useManualSteps();
  const [tabRow, setTabRow] = useState<TabRow>('hidden');

  const terminalState = useTerminalState(terminalId);
  const { session, locationId, reading } = terminalState;
  const tabs = useSaleTabs(terminalId);
  // Waits for the location, because the server only returns it for terminals of this company.
  useEffect(() => {
    // Does nothing while the location is still unknown. The effect runs again when the terminal or
    // its location changes, so the migration can be called more than once for the same terminal.
    if (locationId) migrateAccounts(terminalId);
  }, [terminalId, locationId]);
  const { active, sent } = tabs;
  const { restoreMovement } = active;
  const reopened = useReopenedSale(tabs);
  const { open, show, close } = useOpenDialog(tabs);
  const promptRegister = useRegisterPrompt(terminalState, show);
  const change = useChangeDue(tabs);
  const { busyAccountId, charge, resume } = useCharge({
    tabs,
    sessionId: session?.session_id,
    isDialogOpen: open !== undefined,
    // The receipt gets its own copy of the sale id and the change, because the charged account may
    // no longer be the selected one. The change is also kept outside the dialog, so that it stays
    // visible after the receipt is closed.
    onSold: (sale, changeDue, account) => {
      change.show(changeDue, account);
      show({ dialog: 'receipt', saleId: sale.sale_id, changeDue, notice: manualStepsOf(sale).join(' ') });
    },
  });
  // An open dialog counts as busy here but does not lock the cart, as the dialogs themselves edit
  // the account.
  const isBusy = open !== undefined || busyAccountId !== undefined;
  const openElsewhere = useVisit(tabs, terminalId);
  const { isOtherTill, isOver } = useOtherTill(tabs, terminalId, terminalState, isBusy);
  const otherTillNote = useOtherTillNote(isOtherTill, active, terminalState);
  // Locks the order while a charge runs, even one of another account, while the selected account
  // has a sent entry, and once useOtherTill reports that the visit is over. Cart, product picker
  // and charge button all follow this one value.
  const isLocked = busyAccountId !== undefined || sent !== undefined || isOver;
  useScanner(() => show({ dialog: 'products' }));
  const cart = useCart({ tabs, terminalState, isLocked, onOpen: show });

  const { create, update } = useRights('posOrders', { withCashiers: true });
  // A saved sale that was reopened is changed rather than created, so it needs the other right.
  const maySell = restoreMovement ? update : create;
  // Each condition has to hold at once. Without a saved sale, readAt is undefined and passes; only
  // the value 0 blocks. A negative balance, for example -500, can be charged only by somebody who
  // may decrease an order.
  const isChargeable =
    maySell &&
    cart.lines.length > 0 &&
    typeof locationId === 'number' &&
    // The amounts of a migrated account are unknown until its saved sale is read.
    restoreMovement?.readAt !== 0 &&
    (active.balance >= 0 || cart.mayDecrease) &&
    !cart.isVerifying &&
    !cart.problem;
  const chargeButton = chargeButtonOf(active, { terminalState, isChargeable, isLocked, sent });

  // Common way of charging for the checkout dialog and for saving without it. It works with the
  // account as it was last rendered, so the request, the title and the stored name belong to the
  // same state of the order.
  const chargeActive = (how: Charge) => {
    close();
    // While the screen shows a single account of another till, the device keeps the till that it
    // remembered before.
    if (!isOtherTill) rememberTillOfDevice(terminalId);
    // Route parameters are text, so '7' becomes 7 for the request.
    const place = { location_id: locationId, terminal_id: Number(terminalId) };
    const { id, name } = active;
    // Travels with the outbox entry, so that the account's name, terminal and change are still
    // known when the entry is resumed or listed in the notice. A charge without a change field
    // counts as 0.
    const account = { id, name, terminalId, changeDue: 'change' in how ? how.change : 0 };
    const title = `${name} · ${money(active.total)}`;
    return charge(createEntry({ ...saleRequest(active, place, how), title, account }));
  };
  // One entry for each action the charge button can name. Only checkout opens a dialog first,
  // which calls chargeActive later; save charges at once with the settlement of the account, and
  // resume continues the entry already sent instead of creating a second one.
  const chargeActions = {
    checkout: () => show({ dialog: 'checkout' }),
    save: () => chargeActive(settle(active, terminalState.methods)),
    resume: () => sent && resume(sent),
  };

  return (
    <div className="sale">
      <SaleHeader
        {...{ tabs, cart, tabRow, isOtherTill, terminalState }}
        onTabRow={setTabRow}
        onRegister={promptRegister}
      />
      <OrderCard
        {...{ tabs, cart, chargeButton }}
        onOpen={dialog => show({ dialog })}
        onCharge={() => chargeButton.action && chargeActions[chargeButton.action]()}
        changeDue={sent ? { amount: sent.fate.state === 'refused' ? 0 : sent.account?.changeDue } : change}
        tabBar={
          tabRow !== 'hidden' &&
          !isOtherTill && (
            <SaleTabBar {...tabs} isUnexpected={tabRow === 'openedByNewTab'} mayDecrease={cart.mayDecrease} />
          )
        }
      >
        <OutdatedNotice />
        <OutboxNotice
          hiddenId={busyAccountId ?? active.id}
          manualStepsOf={manualStepsOf}
          onShow={(account, sent) => {
            const isHere = account.terminalId === terminalId;
            // The page was closed after the account, but before the receipt had opened.
            if (isHere && !tabs.all.some(({ id }) => id === account.id)) return resume(sent);
            // For an account of this terminal the history entry is replaced, so that going back
            // does not lead to the same screen again.
            navigate(`/pos-sale/${account.terminalId}`, { replace: isHere, ...forAccount(account.id) });
          }}
        />
        {openElsewhere && (
          <Notice tone="warn">
            <div className="marks">
              {t('sale.openElsewhere', { name: openElsewhere.name })}
              <Button onClick={() => tabs.show(openElsewhere.id)}>{t('sale.openHere')}</Button>
            </div>
          </Notice>
        )}
        <OldChangesNotice {...{ tabs, cart }} />
        {terminalState.isGone && <GoneTerminal />}
        {reading.error && !reading.data && !terminalState.isGone && <Failure of={reading} />}
        {reopened.error && !reopened.data && <Failure of={reopened} />}
        {!maySell && <Notice tone="warn">{t('sale.mayNotSell')}</Notice>}
        {cart.problem && !isLocked && <Notice tone="warn">{cart.problem}</Notice>}
        {terminalState.isReady && !session && (
          <RegisterClosedNotice terminalState={terminalState} onOpen={promptRegister} />
        )}
      </OrderCard>
      <ProductPicker locationId={locationId} isDisabled={isLocked} onPick={cart.pick} />

      {open && (
        <SaleDialogs
          {...{ open, terminalId, otherTillNote, terminalState, tabs, cart }}
          onCharge={chargeActive}
          onClose={close}
        />
      )}
      <TerminalSwitchBlockedDialog tabs={tabs.all} terminalState={terminalState} onClear={cart.clear} />
    </div>
  );
}
