import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError, HttpError } from '../lib/errors.ts';
import { requestOnce } from '../services/requestOnceService.ts';
import type { Seller } from '../services/sales/posSaleService.ts';
import { sendJson } from './sendJson.ts';

/** What a handler answers, beside `success`. */
export interface Answer {
  status?: number;
  message: string;
  data?: unknown;
  pagination?: unknown;
}

/** Makes a handler of the work that finds its answer. */
export function answer(work: (request: Request) => Promise<Answer>, failing: Failing): RequestHandler {
  return async (request, response) => {
    try {
      const { status = 200, ...body } = await work(request);
      await sendJson(response.status(status), { success: true, ...body });
    } catch (error) {
      throw new HandlerError(error, failing);
    }
  };
}

/** The same for work that must not be done twice. It is done in a transaction, so it waits for nothing outside. */
export const answerOnce = (work: (request: Request) => Promise<Answer>, failing: Failing): RequestHandler =>
  answer(request => requestOnce(request, () => work(request)), failing);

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
