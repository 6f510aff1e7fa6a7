import type { Request, RequestHandler, Response } from 'express';
import { db } from '../lib/database.ts';
import { BusyError, HttpError, TooLongError } from '../lib/errors.ts';
import { currentCaller } from '../lib/fairSemaphore.ts';
import type { Purpose } from '../lib/readQueue.ts';
import { Room } from '../lib/room.ts';
import type { Weigh } from '../lib/weight.ts';

const readingFor =
  (purpose: Purpose | null): RequestHandler =>
  (_request, response, next) => {
    response.locals.purpose = purpose;
    next();
  };

/**
 * Before a handler that reads a few rows by their keys, or waits for somebody outside. It reads on the thread that
 * sells: on another one, short reads cost five times as much.
 */
export const short = readingFor(null);
/** Before a handler whose list a till or the sign-in waits for, and whose order nobody chooses. */
export const urgent = readingFor('till');
/** Before a handler that reads through the sales of weeks or years. Whoever opens a list does not wait for it. */
export const report = readingFor('report');

/** Whether a request changes nothing, whatever it carries. */
export const isReading = ({ method }: Request) => method === 'GET' || method === 'HEAD';

/**
 * Does the work of a handler. What a GET lists grows with what people store: so it has an end and is read beside whoever
 * sells, unless its route says something else.
 */
export async function read<Result>(request: Request, response: Response, work: () => Promise<Result>) {
  const { purpose = isReading(request) ? 'list' : null }: { purpose?: Purpose | null } = response.locals;
  if (!purpose) return work();
  const gone = new AbortController();
  const leave = () => gone.abort(new HttpError(499, 'Nobody waits for this answer any more'));
  // Also after a refusal, which comes with the first read that fails.
  response.on('close', leave);
  if (response.closed) leave();
  const most = purpose === 'list' ? LONGEST_LIST : Number.POSITIVE_INFINITY;
  return db.aside(work, { purpose, gone: gone.signal, weigh: weighFor(response, most) });
}

/** A hundred rows with three of the longest texts in each. */
const LONGEST_LIST = 20 * 1024 * 1024;

/** What handlers have read takes memory until their answers are written. */
const room = new Room(512 * 1024 * 1024);

function weighFor(response: Response, most: number): Weigh {
  const { take, leave } = room.enter(currentCaller());
  response.on('written', leave).on('close', leave);
  let left = most;
  return weight => {
    left -= weight;
    if (left < 0) throw new TooLongError();
    // What is taken after the end would never be given back.
    if (!response.closed && !take(weight) && weight > 0) throw new BusyError();
  };
}
