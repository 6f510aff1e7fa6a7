import type { Reader, ReadPurpose, Rows, Session } from '../driver.ts';
import { TooSlowError } from '../errors.ts';
import { FairSemaphore } from '../fairSemaphore.ts';
import type { ByteCounter } from '../rowBytes.ts';

const REPORT_SLOTS = 5;
/** Two, so that slow lists leave the database to reports, and each company finds a slot more often. */
const SLOW_LIST_SLOTS = 2;
/** Number of requests that can read as reports at the same time. */
export const REPORTS_AT_ONCE = REPORT_SLOTS + SLOW_LIST_SLOTS;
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

/** Queue for requests: their slots, and how their statements are read. */
const createQueue = (slots: number, purpose: ReadPurpose, seconds: number) => ({
  slots: new FairSemaphore(slots, MAX_WAITING),
  purpose,
  seconds,
});
type Queue = ReturnType<typeof createQueue>;

/**
 * Fair queues for reads that may be slow. This is the way of a read:
 *
 * 1. Here, a request waits for a slot among those of its purpose. It runs all its statements in it, and releases it when
 *    the last one has ended.
 * 2. The `Reader` of the database runs the statements. For an SQLite file, `SqliteReader` gives each one a process as
 *    soon as the other requests leave one free. One that has just been too slow for a list fails there at once.
 * 3. `ReadingProcess` sends the statement to its process (`readerProgram.ts`), receives the rows in batches, and kills
 *    the process when the statement exceeds its time limit or the client has left. The messages pass through
 *    `ReadingHost` and its process (`hostProgram.ts`), which also starts the others.
 */
export class ReadQueue {
  readonly #reader: Reader;
  readonly #queues = {
    till: createQueue(5, 'till', 5),
    // More slots, because short reads leave theirs unused between two statements.
    list: createQueue(8, 'list', 0.7),
    report: createQueue(REPORT_SLOTS, 'report', 30),
  };
  /** Lists that exceeded their time limit start again here. */
  readonly #slowLists = createQueue(SLOW_LIST_SLOTS, 'report', 30);
  #lastRequest = 0;

  constructor(reader: Reader) {
    this.#reader = reader;
  }

  /** Runs work in the queue of its purpose. If it exceeds the time limit there, it starts again as a slow list. */
  async run<Result>(work: Work<Result>, options: ReadOptions): Promise<Result> {
    const { purpose = 'report' } = options;
    try {
      return await this.#runIn(this.#queues[purpose], work, options);
    } catch (error) {
      if (purpose === 'report' || !(error instanceof TooSlowError)) throw error;
    }
    return this.#runIn(this.#slowLists, work, options);
  }

  #runIn<Result>(queue: Queue, work: Work<Result>, options: ReadOptions): Promise<Result> {
    return queue.slots.run(
      () => this.#read(queue, work, options),
      options.signal ?? Number.POSITIVE_INFINITY,
    );
  }

  async #read<Result>(
    { purpose, seconds }: Queue,
    work: Work<Result>,
    options: ReadOptions,
  ): Promise<Result> {
    options.signal?.throwIfAborted();
    const statementSlots = new FairSemaphore(this.#reader.atOnce, Number.POSITIVE_INFINITY, 1);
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
      return await work((...statement) =>
        statementSlots.run(() => read(...statement), Number.POSITIVE_INFINITY),
      );
    } catch (error) {
      cancellation.abort(error);
      // The rows of a failed attempt are no longer needed, and a slow list is read again.
      options.countBytes?.(-total);
      throw error;
    } finally {
      await Promise.allSettled(running);
      options.signal?.removeEventListener('abort', cancel);
    }
  }
}
