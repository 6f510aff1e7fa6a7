import { useQuery } from '@tanstack/react-query';
import { type Parameters, withQuery } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import type { PeriodMode } from '../period/period.ts';

/** A register session, with times as the clock of the shop showed them. */
export interface Shift {
  session_id: number;
  terminal_id: number;
  user_id: number;
  user_name: string;
  status: string;
  opened_at: string;
  closed_at: string | null;
  total_sales: number;
  total_sold: number;
  total_profit: number;
}

export interface MethodSales {
  payment_method_id: number | null;
  payment_method_name: string;
  payment_method_type: string;
  total_sales: number;
  total_received: number;
  total_profit: number;
}

export interface CashierSales {
  cashier_id: number;
  cashier_name: string;
  total_sales: number;
  total_sold: number;
  total_profit: number;
}

export interface TopProduct {
  product_id: number;
  product_name: string;
  sku: string;
  total_quantity: number;
  total_revenue: number;
}

/** The days that the figures cover. */
export interface StatsPeriod {
  type: PeriodMode;
  startDate: string;
  endDate: string;
}

export interface DashboardStats {
  /** What the clock of the shop showed when the figures were read. */
  now: string;
  period: StatsPeriod;
  salesAmount: number;
  profitAmount: number;
  openShiftsCount: number;
  /** All sales that the company ever made. */
  totalOrders: number;
  salesByPaymentMethod: MethodSales[];
  salesByCashier: CashierSales[];
  shiftSalesByPaymentMethod: MethodSales[];
  shiftSalesByCashier: CashierSales[];
  topProducts: TopProduct[];
  shiftTimeline: Shift[];
}

interface StatsOptions {
  enabled: boolean;
  /** After how many seconds the figures are read again. */
  every: number;
}

export const useStats = (parameters: Parameters, { enabled, every }: StatsOptions) =>
  useQuery({
    queryKey: ['/dashboard', parameters],
    queryFn: async () =>
      (await request<DashboardStats>(withQuery('/dashboard/admin/stats', parameters))).data,
    refetchInterval: every * 1000,
    refetchOnWindowFocus: true,
    enabled,
  });
