import { TooSlowError } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import type { Reader, Session } from './session.ts';
import type { Weigh } from './weight.ts';

/**
 * What a request reads for, and how many seconds each of its statements may take. A till waits for no list, and a list
 * for no report.
 */
const SECONDS = { till: 5, list: 0.5, report: 30 };

export type Purpose = keyof typeof SECONDS;

/** How many requests of each purpose read at once. */
const SLOTS = 2;

/** How many requests read at once. */
export const READ_SLOTS = SLOTS * Object.keys(SECONDS).length;

/** How many requests of one company wait for the same purpose. */
const MOST_WAITING = 500;

/** How a request reads. */
export interface Reading {
  purpose?: Purpose;
  /** Aborted when the client has left. What has not been read by then is dropped. */
  gone?: AbortSignal | undefined;
  weigh?: Weigh;
}

type Work<Result> = (read: Session['read']) => Promise<Result>;

/** Fair queues of the requests that read aside: each of them waits for a slot, and then reads all that it needs. */
export class ReadQueue {
  readonly #reader: Reader;
  readonly #slots = {
    till: new FairSemaphore(SLOTS, MOST_WAITING),
    list: new FairSemaphore(SLOTS, MOST_WAITING),
    report: new FairSemaphore(SLOTS, MOST_WAITING),
  };
  /** Slow lists are read one at a time, so that they leave a slot to the reports. */
  readonly #slowLists = new FairSemaphore(1, MOST_WAITING);

  constructor(reader: Reader) {
    this.#reader = reader;
  }

  /** Work that proves too slow for its purpose begins again among the reports, so that it holds up no other list. */
  async run<Result>(work: Work<Result>, reading: Reading): Promise<Result> {
    const { purpose = 'report', gone = Number.POSITIVE_INFINITY } = reading;
    try {
      return await this.#slots[purpose].run(() => this.#read(work, purpose, reading), gone);
    } catch (error) {
      if (purpose === 'report' || !(error instanceof TooSlowError)) throw error;
    }
    return this.#slowLists.run(() => this.run(work, { ...reading, purpose: 'report' }), gone);
  }

  async #read<Result>(work: Work<Result>, purpose: Purpose, { gone, weigh }: Reading): Promise<Result> {
    // No caller holds all slots of a semaphore, so there is one more than the request needs.
    const statements = new FairSemaphore(this.#reader.atOnce + 1);
    const failed = new AbortController();
    const dropped = AbortSignal.any(gone ? [gone, failed.signal] : [failed.signal]);
    let weight = 0;
    const count = (more: number) => {
      dropped.throwIfAborted();
      weight += more;
      weigh?.(more);
    };
    const limits = { seconds: SECONDS[purpose], weigh: count };
    const read: Session['read'] = async (sql, values) => {
      dropped.throwIfAborted();
      return this.#reader.read(sql, values, limits);
    };
    try {
      return await work((...statement) => statements.run(() => read(...statement), Number.POSITIVE_INFINITY));
    } catch (error) {
      failed.abort(error);
      weigh?.(-weight);
      throw error;
    }
  }
}
