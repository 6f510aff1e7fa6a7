import type { Reader, Session } from './session.ts';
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

/** Reads that may take long, in two lanes with turns for all companies. */
export class ReadingLanes {
  readonly #reader: Reader;
  readonly #turnstiles: Record<Lane, Turnstile>;

  constructor(reader: Reader) {
    this.#reader = reader;
    this.#turnstiles = {
      lists: new Turnstile(reader.places, MOST_WAITING),
      reports: new Turnstile(reader.places, MOST_WAITING),
    };
  }

  /** Whoever wants a report waits as long as it takes, or goes away: what still waits then is dropped. */
  enter({ lane = 'reports', gone, weigh }: Reading): Pick<Session, 'all' | 'lists'> {
    const inTurn = async <Result>(read: () => Promise<Result>) => {
      gone?.throwIfAborted();
      return this.#turnstiles[lane].pass(read, gone ?? Number.POSITIVE_INFINITY);
    };
    return {
      all: (sql, values) => inTurn(() => this.#reader.all(sql, values, weigh)),
      lists: (sql, values) => inTurn(() => this.#reader.lists(sql, values, weigh)),
    };
  }
}
