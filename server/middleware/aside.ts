import type { Request, RequestHandler, Response } from 'express';
import { db } from '../lib/database.ts';
import { BusyError, HttpError, TooLongError } from '../lib/errors.ts';
import { type Lane, openLanes } from '../lib/readingLanes.ts';
import { Room } from '../lib/room.ts';
import { currentCaller } from '../lib/turnstile.ts';
import type { Weigh } from '../lib/weight.ts';

/** How a handler reads. */
interface Reading {
  lane: Lane;
  isWhole: boolean;
}

const LIST: Reading = { lane: 'lists', isWhole: false };

const readingAs =
  (reading: Reading | null): RequestHandler =>
  (_request, response, next) => {
    response.locals.reading = reading;
    next();
  };

/**
 * Before a handler that reads a few rows by their keys, or waits for somebody outside. It reads on the thread that
 * sells: on another one, short reads cost five times as much.
 */
export const short = readingAs(null);
/** Before a handler whose list is of no use unless it is whole, such as what a till can sell. */
export const whole = readingAs({ lane: 'tills', isWhole: true });
/** Before a handler whose list a till or the sign-in waits for, and whose order nobody chooses. */
export const urgent = readingAs({ lane: 'tills', isWhole: false });
/** Before a handler that reads through the sales of weeks or years. Whoever opens a list does not wait for it. */
export const reportAside = readingAs({ lane: 'reports', isWhole: true });

/** Whether a request changes nothing, whatever it carries. */
export const isReading = ({ method }: Request) => method === 'GET' || method === 'HEAD';

/** What handlers have read takes memory until their answers are written. */
const readers = openLanes(9);

/**
 * Does the work of a handler. What a GET lists grows with what people store: so it has an end and is read beside whoever
 * sells, unless its route says something else.
 */
export async function read<Result>(request: Request, response: Response, work: () => Promise<Result>) {
  const { reading = isReading(request) ? LIST : null }: { reading?: Reading | null } = response.locals;
  if (!reading) return work();
  const { lane, isWhole } = reading;
  const gone = new AbortController();
  // Also after a refusal, which comes with the first read that fails.
  response.on('close', () => gone.abort(new HttpError(499, 'Nobody waits for this answer any more')));
  const leave = await readers[lane].enter(gone.signal);
  response.on('written', leave).on('close', leave);
  if (response.closed) leave();
  return db.aside(work, { lane, gone: gone.signal, weigh: isWhole ? shareRoom(response) : endList() });
}

/** A hundred rows with three of the longest texts in each. */
const LONGEST_LIST = 20 * 1024 * 1024;

function endList(): Weigh {
  let left = LONGEST_LIST;
  return weight => {
    left -= weight;
    if (left < 0) throw new TooLongError();
  };
}

/** What is read whole has no end of its own, so all of it together has one. */
const room = new Room(512 * 1024 * 1024);

function shareRoom(response: Response): Weigh {
  const { take, leave } = room.enter(currentCaller());
  response.on('written', leave).on('close', leave);
  return weight => {
    // Nobody would give back what is taken after the end.
    if (!response.closed && !take(weight)) throw new BusyError();
  };
}
