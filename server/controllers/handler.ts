import type { Request, RequestHandler } from 'express';
import { type FailureResponse, HandlerError, HttpError } from '../lib/errors.ts';
import { isReadRequest, runWithReadPriority } from '../middleware/readPriority.ts';
import type { RequestUser } from '../services/access/requestUser.ts';
import { runIdempotently } from '../services/idempotentRequestService.ts';
import { capitalized } from '../utils/text.ts';
import { sendJson } from './sendJson.ts';

/** Response body of a handler, without `success`. */
export interface HandlerResponse {
  status?: number;
  message?: string;
  data?: unknown;
  pagination?: unknown;
  /** Sent as `data`, but not stored with the completed request. For tokens. */
  secret?: object;
  /** Error to respond with although the transaction is committed: the changes made before it stay. */
  refusal?: Error | undefined;
}

/** Log line and error message of a handler: "Get role error:" and "Internal server error while retrieving role". */
export const failureTexts = (
  what: string,
  doing: string,
  statuses?: FailureResponse['statuses'],
): FailureResponse => ({
  log: `${capitalized(what)} error:`,
  message: `Internal server error while ${doing}`,
  statuses,
});

type Work = (request: Request) => Promise<HandlerResponse>;

/**
 * Creates a request handler. A request that changes data runs in a transaction, and only once if it is sent repeatedly.
 * The transaction is retried after a conflict, so the work must read all its data inside and wait only for the
 * database. The right required by `authorizeAt` is checked inside, too: a user who has lost it still receives the
 * stored response of an earlier request.
 */
export const handler = (failure: FailureResponse, work: Work): RequestHandler => {
  const allowed: Work = async request => {
    await request.requireRight?.();
    return work(request);
  };
  return nonTransactionalHandler(failure, request =>
    isReadRequest(request) ? allowed(request) : runIdempotently(request, () => allowed(request)),
  );
};

/**
 * Like `handler`, with slow work such as password hashing done by `prepare`, before the transaction. Its result is
 * discarded if the request turns out to be a repetition.
 */
export const preparedHandler = <Ready>(
  failure: FailureResponse,
  prepare: (request: Request) => Promise<Ready>,
  store: (request: Request, ready: Ready) => Promise<HandlerResponse>,
): RequestHandler =>
  nonTransactionalHandler(failure, async request => {
    await request.requireRight?.();
    const ready = await prepare(request);
    return runIdempotently(request, async () => {
      await request.requireRight?.();
      return store(request, ready);
    });
  });

/**
 * Request handler without a transaction and without protection against repetition. For requests that change nothing
 * despite their method, and for calls to external services whose results are stored in separate transactions.
 */
export function nonTransactionalHandler(failure: FailureResponse, work: Work): RequestHandler {
  return async (request, response) => {
    try {
      const result = await runWithReadPriority(request, response, () => work(request));
      const { status = 200, secret, refusal, ...body } = result;
      if (refusal) throw refusal;
      await sendJson(response.status(status), { success: true, ...body, ...(secret && { data: secret }) });
    } catch (error) {
      throw new HandlerError(error, failure);
    }
  };
}

export function requireCompany({ user }: Request, message = 'Company context is required'): number {
  if (user.company_id) return user.company_id;
  throw new HttpError(403, message);
}

/** The signed-in user, who must belong to a company. */
export function requireCompanyUser(request: Request, message?: string): RequestUser {
  requireCompany(request, message);
  return request.user;
}
