import type { RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import { HttpError } from '../lib/errors.ts';

/** Before a handler that may read for long. Whoever sells meanwhile does not wait for it. */
export const aside: RequestHandler = (_request, response, next) => {
  const gone = new AbortController();
  response.on('close', () => {
    if (!response.writableFinished) gone.abort(new HttpError(499, 'Nobody waits for this answer any more'));
  });
  db.aside(next, gone.signal);
};
