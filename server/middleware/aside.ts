import type { RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import { HttpError } from '../lib/errors.ts';
import type { Lane } from '../lib/readingLanes.ts';
import { Turnstile } from '../lib/turnstile.ts';

/** Of one lane at once. What they have read takes memory until their answers are written. */
const MOST_READERS = 9;
const MOST_WAITING = 500;

/** Before a handler that lists what grows with the years. Whoever sells meanwhile does not wait for it. */
export const aside = readingIn('lists');
/** Before a handler that reads through the sales of weeks or years. Whoever opens a list does not wait for it, either. */
export const reportAside = readingIn('reports');

function readingIn(lane: Lane): RequestHandler {
  const readers = new Turnstile(MOST_READERS, MOST_WAITING);
  return async (_request, response, next) => {
    const gone = new AbortController();
    // Also after a refusal, which comes with the first read that fails.
    response.on('close', () => gone.abort(new HttpError(499, 'Nobody waits for this answer any more')));
    const leave = await readers.enter(gone.signal);
    if (response.closed) return leave();
    response.on('written', leave).on('close', leave);
    db.aside(next, gone.signal, lane);
  };
}
