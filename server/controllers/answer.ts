import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError, HttpError } from '../lib/errors.ts';
import { requestOnce } from '../services/requestOnceService.ts';
import type { Seller } from '../services/sales/posSaleService.ts';
import { capitalized } from '../utils/names.ts';
import { sendJson } from './sendJson.ts';

/** What a handler answers, beside `success`. */
export interface Answer {
  status?: number;
  message: string;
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

/** Makes a handler of the work that finds its answer. */
export function handler(failure: Failing, work: Work): RequestHandler {
  return async (request, response) => {
    try {
      const { status = 200, ...body } = await work(request);
      await sendJson(response.status(status), { success: true, ...body });
    } catch (error) {
      throw new HandlerError(error, failure);
    }
  };
}

/** The same for work that must not be done twice. It is done in a transaction, so it waits for nothing outside. */
export const handlerOnce = (failure: Failing, work: Work): RequestHandler =>
  handler(failure, request => requestOnce(request, () => work(request)));

/** The company that the signed-in user works for. */
export function requireCompany({ user }: Request, message = 'Company context is required'): number {
  const company = Number(user.company_id);
  if (Number.isInteger(company) && company > 0) return company;
  throw new HttpError(403, message);
}

/** The signed-in user as somebody who sells. */
export const sellerOf = (request: Request, message?: string): Seller => ({
  company_id: requireCompany(request, message),
  user_id: request.user.user_id,
  roles: request.user.roles,
});
