import { type RequestError, request } from '../shell/session/api.ts';
import { currentSession } from '../shell/session/session.ts';

/** What is asked of the server for a sale. After a lost answer it can only be sent again as it is. */
export interface SaleRequest {
  path: string;
  method: 'POST' | 'PUT';
  body: { request_id?: string; company_id?: number | null };
}

/** The server has said no, and nothing is stored. */
export class Refusal extends Error {}

/** Sends a request for a sale. Whatever fails without a `Refusal` may be stored. */
export async function sendSale<Answer>(sent: SaleRequest, isRepeated: boolean): Promise<Answer> {
  try {
    return (await request<Answer>(sent.path, sent)).data;
  } catch (error) {
    const { status, message } = error as RequestError;
    if (status === undefined || (status > 500 && !isRepeated)) throw error;
    // A browser may have sent it twice by itself, and only the second one was turned away.
    const first = isRepeated || status === 403 ? await findFirst<Answer>(sent, status) : null;
    if (first === undefined) throw error;
    if (first === null) throw new Refusal(message);
    return first;
  }
}

/**
 * What the first try has stored; null when it has stored nothing. Whoever sends a sale again may be turned away at the
 * door, and has not learned what became of it then. Undefined while nobody can tell.
 */
async function findFirst<Answer>({ body }: SaleRequest, status: number): Promise<Answer | null | undefined> {
  const { request_id, company_id } = body;
  // Earlier versions changed a saved sale without an id: the same change can be made again.
  if (!request_id) return null;
  // Another company has signed in on this device, and knows nothing of the sale.
  if (company_id && company_id !== currentSession()?.user.company_id) return undefined;
  try {
    return (await request<Answer | null>(`/pos-cash/sent-sales/${request_id}`, { method: 'POST' })).data;
  } catch {
    // A server of an earlier version cannot be asked. It has looked for the first try before it refuses so.
    return [400, 404].includes(status) ? null : undefined;
  }
}
