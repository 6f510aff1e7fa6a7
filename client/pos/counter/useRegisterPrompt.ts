import { useEffect, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { invalidateQueries } from '../../shell/queryClient.ts';
import { refreshProfile } from '../../shell/session/profileRefresh.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import type { OpenDialog } from './useOpenDialog.ts';

/**
 * Prompts the user to open a closed register when the screen opens. Returns a function that opens the dialog for
 * opening or closing the register, if the user has the permission.
 */
export function useRegisterPrompt(terminalState: TerminalState, onOpen: (dialog: OpenDialog) => void) {
  const { session, may, isReady, reading } = terminalState;
  const { t } = useTexts();
  // Prompts only once, so not again after the cashier has closed the register.
  const isAsked = useRef(false);
  useEffect(() => {
    if (!isReady || isAsked.current) return;
    isAsked.current = true;
    if (!session && may('session.open')) onOpen({ dialog: 'opening' });
  });
  return () => {
    // Until the state is known, the register may be open already.
    if (!isReady) return reading.refetch();
    const sessionId = session?.session_id;
    if (may(sessionId ? 'session.close' : 'session.open'))
      return onOpen(sessionId ? { dialog: 'closing', sessionId } : { dialog: 'opening' });
    const refusal = session ? 'sale.mayNotClose' : 'sale.mayNotOpen';
    toastService.error(t(refusal), t(`${refusal}Note`));
    // An administrator may have given the permission meanwhile. The next press then finds it.
    refreshProfile();
    invalidateQueries();
  };
}
