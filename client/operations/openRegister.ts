import { useQuery } from '@tanstack/react-query';
import type { getSessionMethods, getSessionSummary } from '../../server/services/cash/sessionSummary.ts';
import { queryClient } from '../shell/queryClient.ts';
import type { Answer } from '../shell/records/served.ts';
import { request } from '../shell/session/api.ts';

export type SessionMethod = Answer<typeof getSessionMethods>[number];
export type SessionSummary = Answer<typeof getSessionSummary>;

export const SESSIONS = '/pos-cash/sessions';
/** What the user may do at a terminal. */
export const ACCESS = '/pos-cash/terminals/access/current';

/** The open register of a terminal, and what it holds. */
export interface OpenRegister extends Pick<SessionSummary, 'methods' | 'totals'> {
  session_id: number;
}

/** Null while none is open. One that is known already is not added up again. */
export async function readOpenRegister(
  terminalId: number | string,
  known?: OpenRegister | null,
): Promise<OpenRegister | null> {
  const { data } = await request<{ session_id: number } | null>(`${SESSIONS}/open?terminal_id=${terminalId}`);
  if (!data) return null;
  const { session_id } = data;
  if (session_id === known?.session_id) return known;
  const { methods, totals } = (await request<SessionSummary>(`${SESSIONS}/${session_id}`)).data;
  return { session_id, methods, totals };
}

/** For those who only want to know what it takes: that was decided when it was opened. */
export const useOpenRegister = (terminalId: string) =>
  useQuery({
    queryKey: [SESSIONS, 'of', terminalId],
    queryFn: ({ queryKey }) => readOpenRegister(terminalId, queryClient.getQueryData(queryKey)),
  });
