import { ACCESS, useOpenRegister } from '../../operations/openRegister.ts';
import type { Terminal } from '../../operations/terminals.ts';
import { together } from '../../shell/records/lists.ts';
import { useReading } from '../../shell/records/useReading.ts';
import { RequestError } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { sortMethods } from '../bill/payments.ts';

export type Counter = ReturnType<typeof useCounter>;

/** The terminal allows these only to those whose roles do, too. */
const SESSION_RIGHTS: Record<string, string> = { 'session.open': 'create', 'session.close': 'update' };

/** The counter as it is now: where it stands, what the user may do there, and what its open register takes. */
export function useCounter(terminalId: string) {
  const { hasPermission } = usePermissions();
  const terminal = useReading<Terminal>(`/pos-terminals/${terminalId}`);
  const access = useReading<{ actions: string[] }>(`${ACCESS}?terminal_id=${terminalId}`);
  const register = useOpenRegister(terminalId);
  const session = register.data ?? undefined;
  const { error } = terminal;
  const isGone = error instanceof RequestError && [403, 404].includes(error.status ?? 0);
  return {
    /** Deleted since, or closed to the user: nobody will sell here. */
    isGone,
    /** Null when nobody will know where the counter stands. */
    locationId: terminal.data?.location_id ?? (isGone ? null : undefined),
    /** None while no register is open. */
    session,
    methods: sortMethods(session?.methods),
    // Nobody is held up because the question failed, but a page loaded anew must not allow everything for a moment.
    may(action: string) {
      const right = SESSION_RIGHTS[action];
      if (right && !hasPermission('posRegisterSessions', right)) return false;
      return !access.isPending && (access.data?.actions.includes(action) ?? true);
    },
    /** What nobody can sell without. */
    reading: together(terminal, register),
    /** Whether the register and the rights are known. Rights that cannot be read hold nobody up. */
    isReady: register.data !== undefined && !access.isPending,
  };
}
