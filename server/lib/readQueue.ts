import type { Reader, ReadLimits, Session } from './driver.ts';
import { TooSlowError } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import type { ByteCounter } from './rowBytes.ts';

/**
 * Time limit in seconds for each statement, by the purpose of a request. Each purpose has its own queue, so that tills
 * do not wait for lists, and lists do not wait for reports.
 */
const TIMEOUT_SECONDS = { till: 5, list: 0.7, report: 30 };

export type ReadPurpose = keyof typeof TIMEOUT_SECONDS;

/** Number of requests per purpose that can read at the same time. */
const SLOTS_PER_PURPOSE = 2;

/** Number of all requests that can read at the same time. */
export const READ_SLOTS = SLOTS_PER_PURPOSE * Object.keys(TIMEOUT_SECONDS).length;

/** Maximum queue length per company and purpose. */
const MAX_WAITING = 500;

/** Options for the reads of one request. */
export interface ReadOptions {
  purpose?: ReadPurpose;
  /** Aborted when the client disconnects, which cancels the remaining reads. */
  signal?: AbortSignal | undefined;
  countBytes?: ByteCounter;
}

type Work<Result> = (read: Session['read']) => Promise<Result>;

/** Fair queues for reads that may be slow. A request waits for one slot, and then runs all its reads in it. */
export class ReadQueue {
  readonly #reader: Reader;
  readonly #slots = {
    till: new FairSemaphore(SLOTS_PER_PURPOSE, MAX_WAITING),
    list: new FairSemaphore(SLOTS_PER_PURPOSE, MAX_WAITING),
    report: new FairSemaphore(SLOTS_PER_PURPOSE, MAX_WAITING),
  };
  /** Slow lists run one at a time, so that a slot stays free for reports. */
  readonly #slowLists = new FairSemaphore(1, MAX_WAITING);

  constructor(reader: Reader) {
    this.#reader = reader;
  }

  /** Runs work in the queue of its purpose. If it exceeds the time limit, it starts again in the queue of reports. */
  async run<Result>(work: Work<Result>, options: ReadOptions): Promise<Result> {
    const { purpose = 'report' } = options;
    const timeout = options.signal ?? Number.POSITIVE_INFINITY;
    try {
      return await this.#slots[purpose].run(() => this.#read(work, purpose, options), timeout);
    } catch (error) {
      if (purpose === 'report' || !(error instanceof TooSlowError)) throw error;
    }
    return this.#slowLists.run(() => this.run(work, { ...options, purpose: 'report' }), timeout);
  }

  async #read<Result>(work: Work<Result>, purpose: ReadPurpose, options: ReadOptions): Promise<Result> {
    // One slot more than needed, because a `FairSemaphore` never gives all slots to one caller.
    const statements = new FairSemaphore(this.#reader.atOnce + 1);
    const failed = new AbortController();
    const cancelled = AbortSignal.any(options.signal ? [options.signal, failed.signal] : [failed.signal]);
    let total = 0;
    const count = (bytes: number) => {
      cancelled.throwIfAborted();
      total += bytes;
      options.countBytes?.(bytes);
    };
    const limits: ReadLimits = { seconds: TIMEOUT_SECONDS[purpose], countBytes: count };
    const read: Session['read'] = async (sql, values) => {
      cancelled.throwIfAborted();
      return this.#reader.read(sql, values, limits);
    };
    try {
      return await work((...statement) => statements.run(() => read(...statement), Number.POSITIVE_INFINITY));
    } catch (error) {
      failed.abort(error);
      options.countBytes?.(-total);
      throw error;
    }
  }
}
