import type { Request, RequestHandler } from 'express';
import { BusyError } from '../lib/errors.ts';
import { Room } from '../lib/room.ts';

/** Idle timeout while a request body is received. */
export const LONGEST_SILENCE = 30_000;
/** Idle timeout of a connection. Network buffers hold much of a response, so a slow phone may read nothing for long. */
export const LONGEST_BREAK = 120_000;

/** Closes connections that stall while a request or response is transferred. */
export const endStandstill: RequestHandler = (request, response, next) => {
  response.setTimeout(LONGEST_BREAK, () => {
    // The timeout does not apply while the server processes the request.
    if (!request.complete || response.headersSent) response.destroy();
  });
  next();
};

/** Sets the shorter idle timeout until the request body is complete. */
export function endSilence(request: Request) {
  if (request.complete) return;
  request.setTimeout(LONGEST_SILENCE);
  request.once('end', () => request.setTimeout(LONGEST_BREAK));
}

/** Memory for the bodies of all requests together. */
const bodies = new Room(64 * 1024 * 1024);

/**
 * Counts the received bytes of a request body in the memory budget. If the company exceeds its share, the request fails
 * as busy. Call it right before the body is read, and the returned function when the body is no longer needed.
 */
export function holdArrivals(request: Request, company: number | null): () => void {
  const reservation = bodies.enter(company);
  const countPart = (part: Buffer) => {
    if (!reservation.take(part.length)) request.emit('error', new BusyError());
  };
  const release = () => {
    request.off('data', countPart);
    reservation.leave();
  };
  endSilence(request);
  request.on('data', countPart).on('error', release);
  return release;
}
