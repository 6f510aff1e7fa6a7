import type { Reader, ReadPurpose, Rows, Session } from './driver.ts';
import { TooSlowError } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import type { ByteCounter } from './rowBytes.ts';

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

/** Queue of one purpose: the time limit of its statements, and the slots for its requests. */
const createQueue = (purpose: ReadPurpose, seconds: number, slots = 5) => ({
  purpose,
  seconds,
  slots: new FairSemaphore(slots, MAX_WAITING),
});
type Queue = ReturnType<typeof createQueue>;

/**
 * Fair queues for reads that may be slow. A request waits for one slot, runs all its reads in it, and releases it when
 * the last statement has ended.
 */
export class ReadQueue {
  readonly #reader: Reader;
  readonly #queues = {
    till: createQueue('till', 5),
    // More slots, because short reads leave theirs unused between two statements.
    list: createQueue('list', 0.7, 8),
    report: createQueue('report', 30),
  };
  /** Lists that exceeded their time limit start again here. Two slots, so that each company finds one more often. */
  readonly #slowLists = createQueue('report', 30, 2);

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
    const statements = new FairSemaphore(this.#reader.atOnce, Number.POSITIVE_INFINITY, 1);
    const running = new Set<Promise<Rows>>();
    const cancellation = new AbortController();
    const { signal } = cancellation;
    const cancel = () => cancellation.abort(options.signal?.reason);
    options.signal?.addEventListener('abort', cancel);
    let total = 0;
    const countBytes = (bytes: number) => {
      signal.throwIfAborted();
      total += bytes;
      options.countBytes?.(bytes);
    };
    const read: Session['read'] = async (sql, values) => {
      signal.throwIfAborted();
      const rows = this.#reader.read(sql, values, { purpose, seconds, signal, countBytes });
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
