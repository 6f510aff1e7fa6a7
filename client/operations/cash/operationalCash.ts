import { useQuery } from '@tanstack/react-query';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { mayBook } from './fundMovementValues.ts';
import type { FundBalance, FundMovement, OperationalCycle } from './funds.ts';

export const CYCLES = '/pos-cash/operational-cycles';
export const MOVEMENTS = '/pos-cash/fund-movements';

/**
 * What the user may do with the cash of a terminal, and its open cycle: null when none is open, and undefined for
 * those who may not see it.
 */
export const useOperationalCash = (terminalId: number) =>
  useQuery({
    queryKey: [CYCLES, terminalId],
    queryFn: async () => {
      const terminal = `terminal_id=${terminalId}`;
      const access = await request<{ actions: string[] }>(`${CYCLES}/access/current?${terminal}`);
      const { actions } = access.data;
      if (!actions.includes('cycle.read')) return { actions };
      const open = await request<OperationalCycle | null>(`${CYCLES}/open?${terminal}`);
      return { actions, cycle: open.data };
    },
  });

/** How many of the last movements are shown. */
const LATEST = 8;

/** What the funds of a cycle hold, and what moved last. */
export const useFundActivity = (cycle_id: OperationalCycle['cycle_id'] | undefined, isVisible: boolean) =>
  useQuery({
    queryKey: [MOVEMENTS, cycle_id],
    queryFn: async () => {
      const cycle = `operational_cycle_id=${cycle_id}`;
      // This books what was sold meanwhile, so it comes first.
      const balances = await request<FundBalance[]>(`/pos-cash/fund-balances?${cycle}`);
      const movements = await request<FundMovement[]>(`${MOVEMENTS}?${cycle}&limit=${LATEST}`);
      return { balances: balances.data, movements: movements.data };
    },
    enabled: isVisible && cycle_id !== undefined,
  });

/** Whether the user may move money of the funds. Every movement names the way in which it was paid. */
export function useMayBook(actions: readonly string[]) {
  const { hasPermission } = usePermissions();
  return mayBook(actions) && hasPermission('paymentMethods', 'read');
}
