import { ChildProcess, spawn } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import type { Reader, ReadLimits, Rows, SqlValue } from './driver.ts';
import { DatabaseError, TooSlowError } from './errors.ts';
import { currentCaller, FairSemaphore, runAsCaller } from './fairSemaphore.ts';
import type { ReadRequest, ReadResponse, Siblings } from './readingProcess.ts';

const PROGRAM = fileURLToPath(new URL('./readingProcess.ts', import.meta.url));

/** A process that takes longer to start hangs, for instance because the host allows no more threads. */
const START_TIMEOUT_MS = 10_000;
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
export class ReadingProcessPool implements Reader {
  /** A dashboard needs about ten statements, but the server needs processor cores, too. */
  readonly atOnce = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)));
  /** Number of processes without slow statements. */
  readonly #size = this.atOnce + 1;
  /** Slots for reads that are not slow yet. Without them, a till would wait behind the searches of other companies. */
  readonly #quickReads = new FairSemaphore(this.#size);
  readonly #filename: string;
  readonly #processes = new Set<ReadingProcess>();
  /** Idle processes with the timer that ends a surplus. The last one is taken first, so that a surplus stays idle. */
  readonly #idle = new Map<ReadingProcess, NodeJS.Timeout>();
  /** Reads that wait for a process, the oldest first. */
  readonly #waiting = new Set<PromiseWithResolvers<ReadingProcess>>();
  #isClosed = false;

  constructor(filename: string) {
    this.#filename = filename;
  }

  async read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows> {
    const timeout = limits.signal ?? Number.POSITIVE_INFINITY;
    const caller = `${limits.purpose} of ${currentCaller()}`;
    const releaseSlot = await runAsCaller(caller, () => this.#quickReads.acquire(timeout));
    try {
      return await this.#read(sql, values, limits, releaseSlot);
    } finally {
      releaseSlot();
    }
  }

  /** Kills all processes. Unfinished reads fail. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#processes].map(process => process.end()));
  }

  async #read(sql: string, values: SqlValue[], limits: ReadLimits, onSlow: () => void): Promise<Rows> {
    const process = await this.#acquire(limits.signal);
    const timer = setTimeout(() => {
      process.isSlow = true;
      this.#startMissing();
      onSlow();
    }, SLOW_STATEMENT_MS);
    try {
      limits.signal?.throwIfAborted();
      return await process.read(sql, values, limits);
    } finally {
      clearTimeout(timer);
      process.isSlow = false;
      this.#release(process);
    }
  }

  async #acquire(signal?: AbortSignal): Promise<ReadingProcess> {
    if (this.#isClosed) throw new DatabaseError('The database is closed', 'SQLITE_BUSY');
    this.#startMissing();
    const read = Promise.withResolvers<ReadingProcess>();
    this.#waiting.add(read);
    const idle = [...this.#idle.keys()].at(-1);
    if (idle) this.#release(idle);
    const cancel = () => this.#waiting.delete(read) && read.reject(signal?.reason);
    signal?.addEventListener('abort', cancel);
    return read.promise.finally(() => signal?.removeEventListener('abort', cancel));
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
    this.#sendSiblings();
  }

  #sendSiblings() {
    const pids = [...this.#processes].flatMap(({ pid }) => pid ?? []);
    for (const process of this.#processes) process.send(pids);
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
    this.#release(process);
    this.#sendSiblings();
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

function startProgram(filename: string): ChildProcess {
  try {
    return spawn(process.execPath, [PROGRAM, filename], {
      // Keeps the secrets of the server out of the process.
      env: { NODE_COMPILE_CACHE: process.env.NODE_COMPILE_CACHE },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
    });
  } catch (error) {
    // Without memory for another process, `spawn` throws. Other failures are events, so this becomes one, too.
    const failed = new ChildProcess();
    process.nextTick(() => failed.emit('error', error));
    return failed;
  }
}

/** Handle of one child process, which runs one statement at a time. */
class ReadingProcess {
  isSlow = false;
  readonly #process: ChildProcess;
  readonly #hasEnded: Promise<void>;
  #response = Promise.withResolvers<ReadResponse>();

  constructor(filename: string, { onReady, onEnd }: ProcessEvents) {
    // Prevents an unhandled rejection if the process ends before its first read.
    this.#response.promise.catch(() => {});
    this.#process = startProgram(filename);
    const startTimer = setTimeout(() => this.end(), START_TIMEOUT_MS);
    this.#process.once('message', () => {
      clearTimeout(startTimer);
      this.#process.on('message', response => this.#response.resolve(response as ReadResponse));
      onReady();
    });
    this.#hasEnded = new Promise(resolve => {
      const fail = (cause: Error) => {
        clearTimeout(startTimer);
        // The same read can succeed in another process.
        const error = new DatabaseError(cause.message, 'SQLITE_BUSY', cause);
        this.#response.reject(error);
        onEnd(error);
        resolve();
      };
      this.#process.on('error', fail);
      this.#process.on('exit', () => fail(new Error('The reading process has ended')));
    });
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  send(message: ReadRequest | Siblings) {
    // Without the callback, a process that has just ended would raise an error of its own.
    if (this.#process.connected) this.#process.send(message, () => {});
  }

  async read(sql: string, values: SqlValue[], { seconds, signal, countBytes }: ReadLimits): Promise<Rows> {
    let timer = setTimeout(() => this.#cancel(new TooSlowError()), seconds * 1000);
    const cancel = () => {
      clearTimeout(timer);
      timer = setTimeout(() => this.#cancel(signal?.reason), CANCEL_DELAY_MS);
    };
    signal?.addEventListener('abort', cancel);
    const lists: SqlValue[][] = [];
    try {
      for (let request: ReadRequest = { sql, values }; ; request = 'next') {
        const { names, rows, bytes, isLast } = await this.#request(request);
        countBytes?.(bytes);
        lists.push(...rows);
        if (isLast) return { names, lists };
      }
    } catch (error) {
      if (this.#process.killed) await this.#hasEnded;
      // An unfinished statement would keep SQLite from truncating its write-ahead log.
      else this.send('end');
      throw error;
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
    }
  }

  async end() {
    this.#process.kill('SIGKILL');
    await this.#hasEnded;
  }

  /** Ends the process, because a statement cannot be stopped. */
  #cancel(reason: Error) {
    this.#response.reject(reason);
    this.end();
  }

  async #request(request: ReadRequest): Promise<ReadResponse> {
    this.#response = Promise.withResolvers();
    this.send(request);
    const response = await this.#response.promise;
    if (response.failure) throw new DatabaseError(response.failure.message, response.failure.code);
    return response;
  }
}
