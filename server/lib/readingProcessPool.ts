import { availableParallelism } from 'node:os';
import { ChildProgram } from './childProgram.ts';
import type { SqlValue } from './driver.ts';
import { DatabaseError, TooSlowError } from './errors.ts';
import { type CallerName, FairSemaphore, runAsCaller } from './fairSemaphore.ts';
import type { ReadRequest, ReadResponse } from './readingProcess.ts';

/** A statement with its limits. */
export interface ReadStatement {
  sql: string;
  values: SqlValue[];
  /** Name for the fair order among waiting statements. */
  caller: CallerName;
  seconds: number;
  signal: AbortSignal;
}

/** A dashboard needs about ten statements, but the server needs processor cores, too. */
export const STATEMENTS_AT_ONCE = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)));
/** A statement that takes longer counts as slow. */
const SLOW_STATEMENT_MS = 100;
/** After a cancellation, a statement has so long to end by itself, which is cheaper than a new process. */
const CANCEL_DELAY_MS = 100;
/** After a load peak, surplus processes end when they have been idle for so long. */
const MAX_IDLE_MS = 5000;

/**
 * Pool of child processes that read an SQLite file without blocking the server. They are processes and not threads,
 * because only a process can be killed in the middle of a statement.
 *
 * The pool has a few processes, and one more for each slow statement. Otherwise quick reads would wait for slow ones, or
 * a rush of quick reads would start processes that are not needed: a start takes longer than most reads.
 */
export class ReadingProcessPool {
  /** Number of processes without slow statements. */
  readonly #size = STATEMENTS_AT_ONCE + 1;
  /** Slots for reads that are not slow yet. Without them, a till would wait behind the searches of other companies. */
  readonly #quickReads = new FairSemaphore(this.#size);
  readonly #filename: string;
  readonly #onChange: (pids: number[]) => void;
  readonly #processes = new Set<ReadingProcess>();
  /** Idle processes with the timer that ends a surplus. The last one is taken first, so that a surplus stays idle. */
  readonly #idle = new Map<ReadingProcess, NodeJS.Timeout>();
  /** Reads that wait for a process, the oldest first. */
  readonly #waiting = new Set<PromiseWithResolvers<ReadingProcess>>();
  #isClosed = false;

  /** Calls `onChange` with the ids of all processes when some have started or ended. */
  constructor(filename: string, onChange: (pids: number[]) => void = () => {}) {
    this.#filename = filename;
    this.#onChange = onChange;
  }

  /** Runs a statement and yields its rows in batches. */
  async *read(statement: ReadStatement): AsyncGenerator<ReadResponse, undefined> {
    const releaseSlot = await runAsCaller(statement.caller, () => this.#quickReads.acquire(statement.signal));
    try {
      yield* this.#read(statement, releaseSlot);
    } finally {
      releaseSlot();
    }
  }

  /** Kills all processes. Unfinished reads fail. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#processes].map(process => process.end()));
  }

  async *#read(statement: ReadStatement, onSlow: () => void) {
    const process = await this.#acquire(statement.signal);
    const timer = setTimeout(() => {
      process.isSlow = true;
      this.#startMissing();
      onSlow();
    }, SLOW_STATEMENT_MS);
    try {
      statement.signal.throwIfAborted();
      yield* process.read(statement);
    } finally {
      clearTimeout(timer);
      process.isSlow = false;
      this.#release(process);
    }
  }

  async #acquire(signal: AbortSignal): Promise<ReadingProcess> {
    signal.throwIfAborted();
    if (this.#isClosed) throw new DatabaseError('The database is closed', 'SQLITE_BUSY');
    this.#startMissing();
    const read = Promise.withResolvers<ReadingProcess>();
    this.#waiting.add(read);
    const idle = [...this.#idle.keys()].at(-1);
    if (idle) this.#release(idle);
    const cancel = () => this.#waiting.delete(read) && read.reject(signal.reason);
    signal.addEventListener('abort', cancel);
    return read.promise.finally(() => signal.removeEventListener('abort', cancel));
  }

  #countQuick(): number {
    return [...this.#processes].filter(({ isSlow }) => !isSlow).length;
  }

  #startMissing() {
    const missing = this.#size - this.#countQuick();
    if (this.#isClosed || missing <= 0) return;
    for (let started = 0; started < missing; started += 1) {
      const process: ReadingProcess = new ReadingProcess(this.#filename, {
        onReady: () => this.#release(process),
        onEnd: error => this.#remove(process, error),
      });
      this.#processes.add(process);
    }
    this.#reportChange();
  }

  #reportChange() {
    this.#onChange([...this.#processes].flatMap(({ pid }) => pid ?? []));
  }

  /** Gives the process to the read that has waited longest, or keeps it idle. */
  #release(process: ReadingProcess) {
    clearTimeout(this.#idle.get(process));
    this.#idle.delete(process);
    if (!this.#processes.has(process)) return;
    const [read] = this.#waiting;
    if (read) {
      this.#waiting.delete(read);
      read.resolve(process);
    } else this.#idle.set(process, setTimeout(() => this.#endSurplus(process), MAX_IDLE_MS).unref());
  }

  #endSurplus(process: ReadingProcess) {
    if (this.#idle.size <= this.#size) return;
    this.#idle.delete(process);
    process.end();
  }

  #remove(process: ReadingProcess, error: DatabaseError) {
    this.#processes.delete(process);
    this.#reportChange();
    this.#release(process);
    // One of the others will take over the waiting reads, unless all of them are slow.
    if (this.#countQuick() > 0) return;
    for (const read of this.#waiting) read.reject(error);
    this.#waiting.clear();
  }
}

interface ProcessEvents {
  onReady: () => void;
  onEnd: (error: DatabaseError) => void;
}

/** Handle of one child process, which runs one statement at a time. */
class ReadingProcess extends ChildProgram<ReadRequest> {
  isSlow = false;
  #response = Promise.withResolvers<ReadResponse>();
  /** Kept for the next request, because the process can end between two. */
  #error: Error | undefined;

  constructor(filename: string, { onReady, onEnd }: ProcessEvents) {
    super(
      { module: './readingProcess.ts', filename },
      {
        onReady,
        onMessage: response => this.#response.resolve(response as ReadResponse),
        onEnd: error => {
          this.#fail(error);
          onEnd(error);
        },
      },
    );
    // Prevents an unhandled rejection if the process ends before its first read.
    this.#response.promise.catch(() => {});
  }

  async *read({ sql, values, seconds, signal }: ReadStatement) {
    let timer = setTimeout(() => this.#cancel(new TooSlowError()), seconds * 1000);
    const cancel = () => {
      clearTimeout(timer);
      timer = setTimeout(() => this.#cancel(signal.reason), CANCEL_DELAY_MS);
    };
    signal.addEventListener('abort', cancel);
    let isLast = false;
    try {
      for (let request: ReadRequest = { sql, values }; !isLast; request = 'next') {
        const response = await this.#request(request);
        ({ isLast } = response);
        yield response;
      }
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', cancel);
      if (this.process.killed) await this.hasEnded;
      // An unfinished statement would keep SQLite from truncating its write-ahead log.
      else if (!isLast) this.send('end');
    }
  }

  /** Ends the process, because a statement cannot be stopped. */
  #cancel(reason: Error) {
    this.#fail(reason);
    this.end();
  }

  #fail(error: Error) {
    this.#error ??= error;
    this.#response.reject(error);
  }

  async #request(request: ReadRequest): Promise<ReadResponse> {
    if (this.#error) throw this.#error;
    this.#response = Promise.withResolvers();
    this.send(request);
    const response = await this.#response.promise;
    if (response.failure) throw new DatabaseError(response.failure.message, response.failure.code);
    return response;
  }
}
