import type { Request, RequestHandler } from 'express';
import { BusyError } from '../lib/errors.ts';
import { MemoryBudget } from '../lib/memoryBudget.ts';

/** Idle timeout while a request body is received. */
export const BODY_IDLE_TIMEOUT_MS = 30_000;
/** Idle timeout of a connection. Network buffers hold much of a response, so a slow phone may read nothing for long. */
export const IDLE_TIMEOUT_MS = 120_000;

/** Closes connections that stall while a request or response is transferred. */
export const closeStalledConnections: RequestHandler = (request, response, next) => {
  response.setTimeout(IDLE_TIMEOUT_MS, () => {
    // The timeout does not apply while the server processes the request.
    if (!request.complete || response.headersSent) response.destroy();
  });
  next();
};

/** Sets the shorter idle timeout until the request body is complete. */
export function shortenBodyTimeout(request: Request) {
  if (request.complete) return;
  request.setTimeout(BODY_IDLE_TIMEOUT_MS);
  request.once('end', () => request.setTimeout(IDLE_TIMEOUT_MS));
}

/** Memory for the bodies of all requests together. */
const bodies = new MemoryBudget(64 * 1024 * 1024);

/**
 * Counts the received bytes of a request body in the memory budget. If the company exceeds its share, the request fails
 * as busy. Call it right before the body is read, and the returned function when the body is no longer needed.
 */
export function reserveBodyMemory(request: Request, company: number | null): () => void {
  const reservation = bodies.reserveFor(company);
  const countPart = (part: Buffer) => {
    if (!reservation.take(part.length)) request.emit('error', new BusyError());
  };
  const release = () => {
    request.off('data', countPart);
    reservation.release();
  };
  shortenBodyTimeout(request);
  request.on('data', countPart).on('error', release);
  return release;
}
