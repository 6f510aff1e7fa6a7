import type { Reader, Rows, SqlValue } from './session.ts';
import { Turnstile } from './turnstile.ts';
import type { Weigh } from './weight.ts';

/**
 * Whoever opens a list never waits for a report. What a till or the sign-in needs waits for neither: somebody may have
 * asked for a list by the longest of its texts, and no statement can be stopped halfway.
 */
export type Lane = 'tills' | 'lists' | 'reports';

/** How somebody reads. */
export interface Reading {
  lane?: Lane;
  /** Tells that nobody waits any more. What has not been read by then is dropped. */
  gone?: AbortSignal | undefined;
  weigh?: Weigh;
}

/** Of one company, in one lane. A dashboard asks for some ten sums at once. */
const MOST_WAITING = 500;

/** So many places in each lane, for which companies take turns. */
export const openLanes = (places: number): Record<Lane, Turnstile> => ({
  tills: new Turnstile(places, MOST_WAITING),
  lists: new Turnstile(places, MOST_WAITING),
  reports: new Turnstile(places, MOST_WAITING),
});

/** Reads what may take long, each lane beside the others. */
export function readInLanes(reader: Reader) {
  const lanes = openLanes(reader.places);

  /** Whoever wants a report waits as long as it takes, or goes away: what still waits then is dropped. */
  return async (sql: string, values: SqlValue[], reading: Reading): Promise<Rows> => {
    const { lane = 'reports', gone, weigh } = reading;
    gone?.throwIfAborted();
    return lanes[lane].pass(() => reader.read(sql, values, weigh), gone ?? Number.POSITIVE_INFINITY);
  };
}
