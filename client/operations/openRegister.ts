import { useQuery } from '@tanstack/react-query';
import type { getSessionMethods, getSessionSummary } from '../../server/services/cash/sessionSummary.ts';
import { queryClient } from '../shell/queryClient.ts';
import type { ResponseData } from '../shell/records/apiTypes.ts';
import { request } from '../shell/session/api.ts';

export type SessionPaymentMethod = ResponseData<typeof getSessionMethods>[number];
export type SessionSummary = ResponseData<typeof getSessionSummary>;

export const SESSIONS_PATH = '/pos-cash/sessions';
/** Path of the actions that the current user may perform at a terminal. */
export const CURRENT_ACCESS_PATH = '/pos-cash/terminals/access/current';

/** Open register session of a terminal, with its totals. */
export interface OpenRegister extends Pick<SessionSummary, 'methods' | 'totals'> {
  session_id: number;
}

/** Reads the open register; null if none is open. If `known` is still open, the totals are not requested again. */
export async function readOpenRegister(
  terminalId: number | string,
  known?: OpenRegister | null,
): Promise<OpenRegister | null> {
  const { data } = await request<{ session_id: number } | null>(
    `${SESSIONS_PATH}/open?terminal_id=${terminalId}`,
  );
  if (!data) return null;
  const { session_id } = data;
  if (session_id === known?.session_id) return known;
  const { methods, totals } = (await request<SessionSummary>(`${SESSIONS_PATH}/${session_id}`)).data;
  return { session_id, methods, totals };
}

/** Open register with its payment methods, which are fixed when it is opened. Its totals can be outdated. */
export const useOpenRegister = (terminalId: string) =>
  useQuery({
    queryKey: [SESSIONS_PATH, 'of', terminalId],
    queryFn: ({ queryKey }) => readOpenRegister(terminalId, queryClient.getQueryData(queryKey)),
  });
