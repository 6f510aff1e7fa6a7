import { CURRENT_ACCESS_PATH, useOpenRegister } from '../../operations/openRegister.ts';
import type { Terminal } from '../../operations/terminalTypes.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { RequestError } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { sortMethods } from '../bill/payments.ts';

export type TerminalState = ReturnType<typeof useTerminalState>;

/** Actions at a terminal that also need this permission of the user's role. */
const SESSION_RIGHTS: Record<string, string> = { 'session.open': 'create', 'session.close': 'update' };

/** State of a terminal at the counter: its location, its open register, and what the user may do there. */
export function useTerminalState(terminalId: string) {
  const { hasPermission } = usePermissions();
  const terminal = useApiQuery<Terminal>(`/pos-terminals/${terminalId}`);
  const access = useApiQuery<{ actions: string[] }>(`${CURRENT_ACCESS_PATH}?terminal_id=${terminalId}`);
  const register = useOpenRegister(terminalId);
  const session = register.data ?? undefined;
  const { error } = terminal;
  const isGone = error instanceof RequestError && [403, 404].includes(error.status ?? 0);
  return {
    /** True if the terminal was deleted, or the user has no access to it. */
    isGone,
    name: terminal.data?.display_name,
    location: terminal.data?.location,
    /** Undefined until it is read; null if the terminal is gone. */
    locationId: terminal.data?.location_id ?? (isGone ? null : undefined),
    /** Undefined if no register is open. */
    session,
    methods: sortMethods(session?.methods),
    // Actions are allowed if reading the permissions failed, but not while they are being read.
    may(action: string) {
      const right = SESSION_RIGHTS[action];
      if (right && !hasPermission('posRegisterSessions', right)) return false;
      return !access.isPending && (access.data?.actions.includes(action) ?? true);
    },
    /** Requests without whose data nothing can be sold. */
    reading: combineQueries(terminal, register),
    /** True once the register is known and the permissions were read, or could not be read. */
    isReady: register.data !== undefined && !access.isPending,
  };
}
