import type { Request, RequestHandler, Response } from 'express';
import { db } from '../lib/database.ts';
import type { ReadPurpose } from '../lib/driver.ts';
import { BusyError, HttpError, TooLongError } from '../lib/errors.ts';
import { currentCaller } from '../lib/fairSemaphore.ts';
import { MemoryBudget } from '../lib/memoryBudget.ts';
import type { ByteCounter } from '../lib/rowBytes.ts';

const setPurpose =
  (purpose: ReadPurpose | null): RequestHandler =>
  (_request, response, next) => {
    response.locals.purpose = purpose;
    next();
  };

/**
 * For handlers that read a few rows by their keys, or wait for an external service. Their reads skip the read queue,
 * where short reads would cost five times as much.
 */
export const shortRead = setPurpose(null);
/** For handlers whose list a till or the sign-in needs at once. The user cannot change its order. */
export const urgentRead = setPurpose('till');
/** For handlers that read the sales of weeks or years. Lists do not wait for them. */
export const reportRead = setPurpose('report');

/** True for GET and HEAD, which change nothing. */
export const isReadRequest = ({ method }: Request) => method === 'GET' || method === 'HEAD';

/**
 * Runs the work of a handler. GET requests go through the read queue as lists with a size limit, because lists grow
 * with the stored data. `shortRead`, `urgentRead` and `reportRead` change this for a route.
 */
export async function runWithReadPriority<Result>(
  request: Request,
  response: Response,
  work: () => Promise<Result>,
) {
  const { purpose = isReadRequest(request) ? 'list' : null }: { purpose?: ReadPurpose | null } =
    response.locals;
  if (!purpose) return work();
  const disconnected = new AbortController();
  const cancel = () => disconnected.abort(new HttpError(499, 'Nobody waits for this answer any more'));
  // Cancels the remaining reads after an error response, too, which is sent after the first failed read.
  response.on('close', cancel);
  if (response.closed) cancel();
  const maxBytes = purpose === 'list' ? MAX_LIST_BYTES : Number.POSITIVE_INFINITY;
  return db.queueReads(work, {
    purpose,
    signal: disconnected.signal,
    countBytes: byteCounterFor(response, maxBytes),
  });
}

/** Enough for a hundred rows with three texts of maximum length in each. */
const MAX_LIST_BYTES = 20 * 1024 * 1024;

/** Memory for the rows that handlers have read, until their responses are written. */
const rowMemory = new MemoryBudget(512 * 1024 * 1024);

function byteCounterFor(response: Response, maxBytes: number): ByteCounter {
  const reservation = rowMemory.reserveFor(currentCaller());
  response.on('written', reservation.release).on('close', reservation.release);
  let left = maxBytes;
  return bytes => {
    left -= bytes;
    if (left < 0) throw new TooLongError();
    // Memory reserved after the response is closed would never be released.
    if (!response.closed && !reservation.take(bytes) && bytes > 0) throw new BusyError();
  };
}
