import type { Reader, ReadPurpose, Rows, Session } from '../driver.ts';
import { TooSlowError } from '../errors.ts';
import { type CallerName, currentCaller, FairSemaphore, runAsCaller } from '../fairSemaphore.ts';
import type { ByteCounter } from '../rowBytes.ts';

/** Number of reports that can read at the same time. */
export const REPORTS_AT_ONCE = 6;
/** Maximum queue length per company and queue. */
const MAX_WAITING = 500;

/** Options for the reads of one request. */
export interface ReadOptions {
  purpose?: ReadPurpose;
  /** Aborted when the client disconnects, which cancels the remaining reads. */
  signal?: AbortSignal | undefined;
  countBytes?: ByteCounter;
}

type Work<Result> = (read: Session['read']) => Promise<Result>;

/** Queue of one purpose: the slots for its requests, and the time limit of their statements. */
const createQueue = (slots: number, seconds: number, minHolders?: number) => ({
  slots: new FairSemaphore(slots, MAX_WAITING, minHolders),
  seconds,
});

/**
 * Fair queues for reads that may be slow. This is the way of a read:
 *
 * 1. Here, a request waits for a slot among those of its purpose. It runs all its statements in it, and releases it when
 *    the last one has ended.
 * 2. The `Reader` of the database runs the statements. For an SQLite file, `SqliteReader` gives each one a process as
 *    soon as the other requests leave one free.
 * 3. `ReadingProcess` sends the statement to its process (`readerProgram.ts`), receives the rows in batches, and kills
 *    the process when the statement exceeds its time limit or the client has left. The messages pass through
 *    `ReadingHost` and its process (`hostProgram.ts`), which also starts the others.
 */
export class ReadQueue {
  readonly #reader: Reader;
  readonly #queues: Record<ReadPurpose, ReturnType<typeof createQueue>>;
  #lastRequest = 0;

  constructor(reader: Reader) {
    this.#reader = reader;
    this.#queues = {
      till: createQueue(5, 5),
      // More slots, because short reads leave theirs unused between two statements.
      list: createQueue(8, 0.7),
      // A company with many reports leaves one slot to its slow lists, and one to other companies.
      report: createQueue(REPORTS_AT_ONCE, 30, 3),
    };
  }

  /** Runs work in the queue of its purpose. If a statement exceeds the time limit there, it starts again as a report. */
  async run<Result>(work: Work<Result>, options: ReadOptions): Promise<Result> {
    const { purpose = 'report' } = options;
    const caller = currentCaller();
    try {
      return await this.#runIn(purpose, caller, work, options);
    } catch (error) {
      if (purpose === 'report' || !(error instanceof TooSlowError)) throw error;
    }
    return this.#runIn('report', `slow lists of ${caller}`, work, options);
  }

  async #runIn<Result>(purpose: ReadPurpose, caller: CallerName, work: Work<Result>, options: ReadOptions) {
    const { slots } = this.#queues[purpose];
    const timeout = options.signal ?? Number.POSITIVE_INFINITY;
    const release = await runAsCaller(caller, () => slots.acquire(timeout));
    return this.#read(purpose, work, options).finally(release);
  }

  async #read<Result>(purpose: ReadPurpose, work: Work<Result>, options: ReadOptions): Promise<Result> {
    options.signal?.throwIfAborted();
    const { seconds } = this.#queues[purpose];
    const statements = new FairSemaphore(this.#reader.atOnce, Number.POSITIVE_INFINITY, 1);
    const running = new Set<Promise<Rows>>();
    const cancellation = new AbortController();
    const { signal } = cancellation;
    const cancel = () => cancellation.abort(options.signal?.reason);
    options.signal?.addEventListener('abort', cancel);
    this.#lastRequest += 1;
    const request = this.#lastRequest;
    let total = 0;
    const countBytes = (bytes: number) => {
      signal.throwIfAborted();
      total += bytes;
      options.countBytes?.(bytes);
    };
    const read: Session['read'] = async (sql, values) => {
      signal.throwIfAborted();
      const rows = this.#reader.read(sql, values, { purpose, request, seconds, signal, countBytes });
      running.add(rows);
      return rows.finally(() => running.delete(rows));
    };
    try {
      return await work((...statement) => statements.run(() => read(...statement), Number.POSITIVE_INFINITY));
    } catch (error) {
      cancellation.abort(error);
      options.countBytes?.(-total);
      throw error;
    } finally {
      await Promise.allSettled(running);
      options.signal?.removeEventListener('abort', cancel);
    }
  }
}
