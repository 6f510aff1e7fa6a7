import { request } from '../shell/session/api.ts';
import type { PaymentMethod } from './records.ts';

export interface SessionMethod {
  session_method_id: number;
  payment_method_id: number;
  payment_method_name: string;
  payment_method_type: PaymentMethod['type'] | null;
  register_name: string;
  opening_amount: number;
  net_sales_amount: number;
}

export interface SessionSummary {
  session: {
    session_id: number;
    closed_at: string | null;
    closed_by_name: string | null;
  } | null;
  methods: SessionMethod[];
  totals: { opening_amount: number; net_sales_amount: number; real_amount: number };
}

export const SESSIONS = '/pos-cash/sessions';
/** What the user may do at a terminal. */
export const ACCESS = '/pos-cash/terminals/access/current';

/**
 * What the open register of a terminal holds; null while none is open. One that is known already is not added up again
 * for those who only want to know what it takes: that was decided when it was opened.
 */
export async function readOpenRegister(terminalId: number | string, known?: SessionSummary | null) {
  const { data } = await request<{ session_id: number } | null>(`${SESSIONS}/open?terminal_id=${terminalId}`);
  if (data && data.session_id === known?.session?.session_id) return known;
  return data && (await request<SessionSummary>(`${SESSIONS}/${data.session_id}`)).data;
}
