import { useEffect, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Counter } from '../register/register.ts';
import type { OpenDialog } from './useOpenDialog.ts';

/** Leads to the opening or the closing of the register, as far as the user may. */
export function useRegisterDoor(counter: Counter, onOpen: (door: OpenDialog) => void) {
  const { session, may, isReady, reading } = counter;
  const { t } = useTexts();
  // Nobody sells before the drawer was counted. Who closes it during the visit is not asked again.
  const isAsked = useRef(false);
  useEffect(() => {
    if (!isReady || isAsked.current) return;
    isAsked.current = true;
    if (!session && may('session.open')) onOpen({ dialog: 'opening' });
  });
  return () => {
    // It may be open already.
    if (!isReady) return reading.refetch();
    const sessionId = session?.session_id;
    if (may(sessionId ? 'session.close' : 'session.open'))
      return onOpen(sessionId ? { dialog: 'closing', sessionId } : { dialog: 'opening' });
    const refusal = session ? 'sale.mayNotClose' : 'sale.mayNotOpen';
    toastService.error(t(refusal), t(`${refusal}Note`));
  };
}
