import type { getAdminStats, getShiftStats } from '../../../server/services/reports/dashboardFigures.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { type QueryParameters, withQuery } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';

export type DashboardStats = ResponseData<typeof getAdminStats>;
export type StatsPeriod = DashboardStats['period'];
export type MethodSales = DashboardStats['salesByPaymentMethod'][number];
export type CashierSales = DashboardStats['salesByCashier'][number];
export type TopProduct = DashboardStats['topProducts'][number];

/** Register session. Its times are in the time zone of the shop. */
export type Shift = DashboardStats['shiftTimeline'][number];

/** Figures of a period, refreshed every ten seconds. */
export const useStats = (parameters: QueryParameters, enabled: boolean) =>
  useFigures<DashboardStats>('stats', parameters, { refetchInterval: 10_000, enabled });

/** Sales of a register session during the period. */
export const useShiftStats = (parameters: QueryParameters, enabled: boolean) =>
  useFigures<ResponseData<typeof getShiftStats>>('shift-stats', parameters, {
    refetchInterval: 15_000,
    enabled,
  });

const useFigures = <Figures>(
  name: string,
  parameters: QueryParameters,
  options: { refetchInterval: number; enabled: boolean },
) => useApiQuery<Figures>(withQuery(`/dashboard/admin/${name}`, parameters), options);
