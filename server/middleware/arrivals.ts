import type { Request, RequestHandler } from 'express';
import { BusyError } from '../lib/errors.ts';
import { Room } from '../lib/room.ts';

/** How long nothing may come of a request that is on its way, in milliseconds. */
export const LONGEST_SILENCE = 30_000;
/** How long nobody may take anything of an answer. Networks hold a good part of it, so a slow phone takes long breaks. */
export const LONGEST_BREAK = 120_000;

/** Ends a connection where a request or an answer is on its way and nothing moves any more. */
export const endStandstill: RequestHandler = (request, response, next) => {
  response.setTimeout(LONGEST_BREAK, () => {
    // Between the two, the server may take its time.
    if (!request.complete || response.headersSent) response.destroy();
  });
  next();
};

/** Gives a request that somebody reads less time to arrive. */
export function endSilence(request: Request) {
  if (request.complete) return;
  request.setTimeout(LONGEST_SILENCE);
  request.once('end', () => request.setTimeout(LONGEST_BREAK));
}

/** What may wait in memory at once, of all requests together. */
const arrivals = new Room(64 * 1024 * 1024);

/**
 * Counts what arrives of a request for its company, until the returned function is called. Where the company has no room
 * for it, the request fails as busy. Call this right before somebody reads the request.
 */
export function holdArrivals(request: Request, company: number | null): () => void {
  const { take, leave } = arrivals.enter(company);
  const arrive = (part: Buffer) => {
    if (!take(part.length)) request.emit('error', new BusyError());
  };
  const letGo = () => {
    request.off('data', arrive);
    leave();
  };
  endSilence(request);
  request.on('data', arrive).on('error', letGo);
  return letGo;
}
