import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError, HttpError } from '../lib/errors.ts';
import { isReading, read } from '../middleware/aside.ts';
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
  /** Answered as the data, and kept nowhere: a token, for instance. */
  secret?: object;
  /** Why a change is refused in the middle. What it has stored by then stays. */
  refusal?: Error | undefined;
}

/** A failure in the usual words: "Get role error:" in the log, and "Internal server error while retrieving role". */
export const failing = (what: string, doing: string, statuses?: Failing['statuses']): Failing => ({
  log: `${capitalized(what)} error:`,
  message: `Internal server error while ${doing}`,
  statuses,
});

type Work = (request: Request) => Promise<Answer>;

/**
 * Makes a handler of the work that finds its answer. Whatever does not only read is done once, however often it comes,
 * in a transaction that begins anew where it has met another one: the work reads in it all that it decides by, and
 * waits for nothing but the database. The right that its route asks for with `at` is the first of it, so that whoever has
 * lost it meanwhile still hears what became of a request.
 */
export const handler = (failure: Failing, work: Work): RequestHandler => {
  const allowed: Work = async request => {
    await request.requireRight?.();
    return work(request);
  };
  return plainHandler(failure, request =>
    isReading(request) ? allowed(request) : requestOnce(request, () => allowed(request)),
  );
};

/**
 * The same for a change in two halves. What takes longer is prepared before the transaction, such as the hash of a
 * password, and may be prepared again for nothing.
 */
export const preparedHandler = <Ready>(
  failure: Failing,
  prepare: (request: Request) => Promise<Ready>,
  store: (request: Request, ready: Ready) => Promise<Answer>,
): RequestHandler =>
  plainHandler(failure, async request => {
    await request.requireRight?.();
    const ready = await prepare(request);
    return requestOnce(request, async () => {
      await request.requireRight?.();
      return store(request, ready);
    });
  });

/**
 * For work that changes nothing although its method says so, or asks somebody else and stores what it hears in
 * transactions of its own. It is done as often as it comes.
 */
export function plainHandler(failure: Failing, work: Work): RequestHandler {
  return async (request, response) => {
    try {
      const { status = 200, secret, refusal, ...body } = await read(request, response, () => work(request));
      if (refusal) throw refusal;
      await sendJson(response.status(status), { success: true, ...body, ...(secret && { data: secret }) });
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
