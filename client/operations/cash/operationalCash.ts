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

type CycleId = OperationalCycle['cycle_id'] | undefined;

/** Balances of the funds of a cycle. The request also books movements for new sales. */
export const readFundBalances = async (cycleId: CycleId) =>
  (await request<FundBalance[]>(`/pos-cash/fund-balances?operational_cycle_id=${cycleId}`)).data;

/** Balances of the funds of a cycle, and the latest movements that users have recorded. */
export const useFundActivity = (cycleId: CycleId, isVisible: boolean) =>
  useQuery({
    queryKey: [MOVEMENTS_PATH, cycleId],
    queryFn: async () => {
      const latest = `${MOVEMENTS_PATH}?operational_cycle_id=${cycleId}&manual=true&limit=${MAX_MOVEMENTS}`;
      const [balances, { data }] = await Promise.all([
        readFundBalances(cycleId),
        request<FundMovement[]>(latest),
      ]);
      return { balances, movements: data };
    },
    enabled: isVisible && cycleId !== undefined,
  });

/** True if the user may record fund movements. Each names a payment method, so the user has to see those too. */
export function useCanRecordMovements(actions: readonly string[]) {
  const { hasPermission } = usePermissions();
  return canRecordMovements(actions) && hasPermission('paymentMethods', 'read');
}
