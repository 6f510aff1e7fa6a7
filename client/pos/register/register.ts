import { useQuery } from '@tanstack/react-query';
import type { PaymentMethod, Terminal } from '../../operations/records.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { together } from '../../shell/records/lists.ts';
import { RequestError, request } from '../../shell/session/api.ts';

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

const SESSIONS = '/pos-cash/sessions';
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

export type Counter = ReturnType<typeof useCounter>;

/** The counter as it is now: where it stands, what the user may do there, and what its open register takes. */
export function useCounter(terminalId: string) {
  const terminal = useQuery({
    queryKey: ['/pos-terminals', 'one', terminalId],
    queryFn: async () => (await request<Terminal>(`/pos-terminals/${terminalId}`)).data,
  });
  const access = useQuery({
    queryKey: [ACCESS, terminalId],
    queryFn: async () => {
      const path = `${ACCESS}?terminal_id=${terminalId}`;
      return (await request<{ actions: string[] }>(path)).data.actions;
    },
    refetchOnWindowFocus: true,
  });
  const register = useQuery({
    queryKey: [SESSIONS, 'of', terminalId],
    queryFn: ({ queryKey }) => readOpenRegister(terminalId, queryClient.getQueryData(queryKey)),
    refetchOnWindowFocus: true,
  });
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
    methods: session?.methods ?? [],
    // Nobody is held up because the question failed, but a page loaded anew must not allow everything for a moment.
    may: (action: string) => !access.isPending && (access.data?.includes(action) ?? true),
    /** What nobody can sell without. */
    reading: together(terminal, register),
    /** Whether the register and the rights are known. Rights that cannot be read hold nobody up. */
    isReady: register.data !== undefined && !access.isPending,
  };
}
