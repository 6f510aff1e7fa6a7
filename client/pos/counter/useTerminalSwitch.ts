import { useEffect, useRef, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { desktop } from '../../shell/start/desktop.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { hasData, type PosTab } from '../bill/posTab.ts';
import type { Counter } from '../register/register.ts';

/** A change of terminal that the desktop shell was refused. */
export interface BlockedSwitch {
  from: string;
  to: string;
  blockers: string[];
}

/** Everything that somebody would leave behind who changes the terminal now. */
function terminalSwitchBlockers(
  tabs: readonly PosTab[],
  { session, isReady }: Counter,
  t: Translate,
): string[] {
  const products = tabs.flatMap(tab => tab.cartItems).length;
  const accounts = tabs.filter(hasData).length;
  return [
    products > 0 && t('terminalSwitch.products', { count: products }),
    accounts > 1 && t('terminalSwitch.accounts', { count: accounts }),
    tabs.some(tab => tab.restoreMovement) && t('terminalSwitch.restored'),
    tabs.some(tab => tab.splitGuests.length > 0 || tab.splitPayments.length > 1) &&
      t('terminalSwitch.payments'),
    !isReady && t('terminalSwitch.checking'),
    session?.session && t('terminalSwitch.register', { id: session.session.session_id }),
  ].filter(text => typeof text === 'string');
}

/** Answers the desktop shell when it wants to show another terminal in this window. */
export function useTerminalSwitch(tabs: readonly PosTab[], counter: Counter) {
  const { t } = useTexts();
  const [blocked, setBlocked] = useState<BlockedSwitch>();
  const ask = useRef(() => [] as string[]);
  ask.current = () => terminalSwitchBlockers(tabs, counter, t);

  useEffect(() => {
    const { onTerminalSwitchRequest, resolveTerminalSwitchRequest } = desktop()?.pos ?? {};
    if (!onTerminalSwitchRequest || !resolveTerminalSwitchRequest) return;
    return onTerminalSwitchRequest(({ requestId, from, to }) => {
      const blockers = ask.current();
      if (blockers.length === 0) return resolveTerminalSwitchRequest(requestId, true);
      resolveTerminalSwitchRequest(requestId, false, blockers);
      setBlocked({ from: from.label, to: to.label, blockers });
      toastService.error(t('terminalSwitch.refused'), t('terminalSwitch.refusedNote'));
    });
  }, [t]);
  return { blocked, dismiss: () => setBlocked(undefined) };
}
