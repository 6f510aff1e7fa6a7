import type { Reader, Rows, SqlValue } from './session.ts';
import { Turnstile } from './turnstile.ts';
import type { Weigh } from './weight.ts';

/** Whoever opens a list never waits for a report. */
export type Lane = 'lists' | 'reports';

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
export const twoLanes = (places: number): Record<Lane, Turnstile> => ({
  lists: new Turnstile(places, MOST_WAITING),
  reports: new Turnstile(places, MOST_WAITING),
});

/** Reads what may take long, in two lanes. */
export function readInLanes(reader: Reader) {
  const lanes = twoLanes(reader.places);

  /** Whoever wants a report waits as long as it takes, or goes away: what still waits then is dropped. */
  return async (sql: string, values: SqlValue[], reading: Reading): Promise<Rows> => {
    const { lane = 'reports', gone, weigh } = reading;
    gone?.throwIfAborted();
    return lanes[lane].pass(() => reader.read(sql, values, weigh), gone ?? Number.POSITIVE_INFINITY);
  };
}
