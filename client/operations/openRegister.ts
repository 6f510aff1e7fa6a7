import type { getSessionMethods, getSessionSummary } from '../../server/services/cash/sessionSummary.ts';
import type { Answer } from '../shell/records/served.ts';
import { request } from '../shell/session/api.ts';

export type SessionMethod = Answer<typeof getSessionMethods>[number];
export type SessionSummary = Answer<typeof getSessionSummary>;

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
