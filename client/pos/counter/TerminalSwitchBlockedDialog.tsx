/*
 * Decides whether the desktop shell may switch this window to another terminal, and explains a
 * refusal to the user. The shell's request arrives through the bridge, blockersOf lists what is
 * unsettled, and the answer goes back under the same request id. An empty list allows the switch
 * without displaying anything; otherwise the reasons go to the shell, into the dialog's state and,
 * in short, into a toast. Without the desktop bridge the component stays invisible.
 */
import { Trash2 } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { getDesktopBridge } from '../../shell/start/desktopBridge.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { hasData, type PosTab } from '../bill/posTab.ts';
import type { TerminalState } from '../register/useTerminalState.ts';

interface TerminalSwitchBlockedDialogProps {
  /**
   * Has to contain all accounts of the screen, because one that is not selected blocks the switch
   * as well.
   */
  tabs: readonly PosTab[];
  terminalState: TerminalState;
  /** Undefined if the selected account has nothing to clear. */
  onClear: (() => void) | undefined;
}

/**
 * Dialog with the reasons why this window cannot switch to another terminal. Also answers the desktop shell, which asks
 * before it switches.
 */
export function TerminalSwitchBlockedDialog({
  tabs,
  terminalState,
  onClear,
}: TerminalSwitchBlockedDialogProps) {
  const { t } = useTexts();
  // Holds the reasons as they were at the time of the request. The list does not shrink while the
  // dialog is open; only the next request checks again.
  const [blocked, setBlocked] = useState<{ from: string; to: string; blockers: string[] }>();
  const close = () => setBlocked(undefined);
  // Reads the accounts and the register state at the moment of the request. As an effect event it
  // is no dependency, so the subscription is not renewed with every change of the cart.
  const findBlockers = useEffectEvent(() => blockersOf(tabs, terminalState, t));

  useEffect(() => {
    const { onTerminalSwitchRequest, resolveTerminalSwitchRequest } = getDesktopBridge()?.pos ?? {};
    if (!onTerminalSwitchRequest || !resolveTerminalSwitchRequest) return;
    // What the bridge returns here serves as the cleanup of the effect, which runs before a new
    // subscription and on unmounting.
    return onTerminalSwitchRequest(({ requestId, from, to }) => {
      const blockers = findBlockers();
      if (blockers.length === 0) return resolveTerminalSwitchRequest(requestId, true);
      resolveTerminalSwitchRequest(requestId, false, blockers);
      setBlocked({ from: from.label, to: to.label, blockers });
      toastService.error(t('terminalSwitch.refused'), t('terminalSwitch.refusedNote'));
    });
  }, [t]);

  if (!blocked) return null;
  const { from, to, blockers } = blocked;
  return (
    <Dialog
      title={t('terminalSwitch.title')}
      onClose={close}
      footer={
        <>
          <Button
            icon={Trash2}
            disabled={!onClear}
            onClick={() => {
              // The shell already has its refusal, so clearing does not start the switch; it has
              // to be requested again.
              onClear?.();
              close();
            }}
          >
            {t('terminalSwitch.clear')}
          </Button>
          <Button kind="primary" onClick={close}>
            {t('terminalSwitch.stay')}
          </Button>
        </>
      }
    >
      <p>{t('terminalSwitch.note', { to, from: from || t('terminalSwitch.here') })}</p>
      <Notice tone="warn">
        <strong>{t('terminalSwitch.found')}</strong>
        <ul>
          {blockers.map(blocker => (
            <li key={blocker}>{blocker}</li>
          ))}
        </ul>
      </Notice>
    </Dialog>
  );
}

/** Texts about everything that has to be settled before this window can show another terminal. */
function blockersOf(tabs: readonly PosTab[], { session, isReady }: TerminalState, t: Translate) {
  // Counts the entries in the carts of all accounts, not their quantities: carts with 2 and 1
  // entries give 3.
  const products = tabs.flatMap(tab => tab.cartItems).length;
  const accounts = tabs.filter(hasData).length;
  // Conditions that do not apply leave false, null or undefined, which the filter removes. A
  // single account with data is not a reason of its own, but its products are: two entries in one
  // plain account, with the register state known and no session, give one text. An open session
  // blocks even when every account is empty.
  return [
    products > 0 && t('terminalSwitch.products', { count: products }),
    accounts > 1 && t('terminalSwitch.accounts', { count: accounts }),
    tabs.some(tab => tab.restoreMovement) && t('terminalSwitch.restored'),
    tabs.some(tab => tab.splitGuests.length > 0 || tab.splitPayments.length > 1) &&
      t('terminalSwitch.payments'),
    !isReady && t('terminalSwitch.checking'),
    session && t('terminalSwitch.register', { id: session.session_id }),
  ].filter(text => typeof text === 'string');
}
