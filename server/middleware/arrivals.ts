import type { Request } from 'express';
import { BusyError } from '../lib/errors.ts';

/** How long nothing may come of a request that is on its way, in milliseconds. */
export const LONGEST_SILENCE = 30_000;

/** Ends a request of which nothing comes any more. Once all of it is here, the answer may take its time. */
export function endSilence(request: Request) {
  if (request.complete) return;
  request.setTimeout(LONGEST_SILENCE);
  request.once('end', () => request.setTimeout(0));
}

/** What may wait in memory at once, of all requests together. */
const MOST_HELD = 64 * 1024 * 1024;
/** Whatever else its company sends, a till can sell. */
const SMALL = 100 * 1024;

let all = 0;
const ofCompanies = new Map<number | null, number>();

/**
 * Counts what arrives of a request for its company, until the returned function is called. A company gets no more room
 * than it leaves to the others; a request beyond that fails as busy. Call this right before somebody reads the request.
 */
export function holdArrivals(request: Request, company: number | null): () => void {
  let size = 0;
  const count = (bytes: number) => {
    const own = (ofCompanies.get(company) ?? 0) + bytes;
    ofCompanies.set(company, own);
    size += bytes;
    all += bytes;
    return own;
  };
  const arrive = (part: Buffer) => {
    const own = count(part.length);
    if (size > SMALL && own > MOST_HELD - all) request.emit('error', new BusyError());
  };
  const letGo = () => {
    request.off('data', arrive);
    count(-size);
  };
  endSilence(request);
  request.on('data', arrive).on('error', letGo);
  return letGo;
}
