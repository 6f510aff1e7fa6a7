import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError, HttpError } from '../lib/errors.ts';
import { read } from '../middleware/aside.ts';
import type { RequestUser } from '../services/access/requestUser.ts';
import { requestOnce } from '../services/requestOnceService.ts';
import { capitalized } from '../utils/names.ts';
import { sendJson } from './sendJson.ts';

/** What a handler answers, beside `success`. */
export interface Answer {
  status?: number;
  message?: string;
  data?: unknown;
  pagination?: unknown;
}

/** A failure in the usual words: "Get role error:" in the log, and "Internal server error while retrieving role". */
export const failing = (what: string, doing: string, statuses?: Failing['statuses']): Failing => ({
  log: `${capitalized(what)} error:`,
  message: `Internal server error while ${doing}`,
  statuses,
});

type Work = (request: Request) => Promise<Answer>;

/**
 * Why a change is carried out as often as it comes. One that is carried out once happens in a transaction, where nobody
 * waits for anything but the database; what takes long before that is prepared first, and `requestOnce` stores it.
 */
type Obstacle =
  'nobody has signed in' | 'somebody else is asked' | 'it is prepared first' | 'the answer is a secret';

/** Makes a handler of the work that finds its answer. What changes something does so once, however often it comes. */
export function handler(failure: Failing, work: Work, obstacle?: Obstacle): RequestHandler {
  return async (request, response) => {
    const isOnce = request.method !== 'GET' && !obstacle;
    try {
      const carryOut = () => (isOnce ? requestOnce(request, () => work(request)) : work(request));
      const { status = 200, ...body } = await read(request, response, carryOut);
      await sendJson(response.status(status), { success: true, ...body });
    } catch (error) {
      throw new HandlerError(error, failure);
    }
  };
}

/** The company that the signed-in user works for. */
export function requireCompany({ user }: Request, message = 'Company context is required'): number {
  if (user.company_id) return user.company_id;
  throw new HttpError(403, message);
}

/** The signed-in user as somebody who works for a company. */
export function sellerOf(request: Request, message?: string): RequestUser {
  requireCompany(request, message);
  return request.user;
}
