import { useQuery } from '@tanstack/react-query';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { canRecordMovements } from './fundMovementValues.ts';
import type { FundBalance, FundMovement, OperationalCycle } from './fundTypes.ts';

export const CYCLES_PATH = '/pos-cash/operational-cycles';
export const MOVEMENTS_PATH = '/pos-cash/fund-movements';

/**
 * Actions that the user may perform with the cash of a terminal, and its open cycle: null if none is open, undefined if
 * the user may not see it.
 */
export const useOpenCycle = (terminalId: number) =>
  useQuery({
    queryKey: [CYCLES_PATH, terminalId],
    queryFn: async () => {
      const terminal = `terminal_id=${terminalId}`;
      const access = await request<{ actions: string[] }>(`${CYCLES_PATH}/access/current?${terminal}`);
      const { actions } = access.data;
      if (!actions.includes('cycle.read')) return { actions };
      const open = await request<OperationalCycle | null>(`${CYCLES_PATH}/open?${terminal}`);
      return { actions, cycle: open.data };
    },
  });

const MAX_MOVEMENTS = 8;

/** Balances of the funds of a cycle, and the latest movements. */
export const useFundActivity = (cycle_id: OperationalCycle['cycle_id'] | undefined, isVisible: boolean) =>
  useQuery({
    queryKey: [MOVEMENTS_PATH, cycle_id],
    queryFn: async () => {
      const cycle = `operational_cycle_id=${cycle_id}`;
      // First, because this request also records movements for new sales.
      const balances = await request<FundBalance[]>(`/pos-cash/fund-balances?${cycle}`);
      const movements = await request<FundMovement[]>(`${MOVEMENTS_PATH}?${cycle}&limit=${MAX_MOVEMENTS}`);
      return { balances: balances.data, movements: movements.data };
    },
    enabled: isVisible && cycle_id !== undefined,
  });

/** True if the user may record fund movements. Each names a payment method, so the user has to see those too. */
export function useCanRecordMovements(actions: readonly string[]) {
  const { hasPermission } = usePermissions();
  return canRecordMovements(actions) && hasPermission('paymentMethods', 'read');
}
