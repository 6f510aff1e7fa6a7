import { availableParallelism, constants } from 'node:os';
import type { Reader, ReadLimits, ReadPurpose, Rows, SqlValue } from '../driver.ts';
import { currentCaller, FairSemaphore, runAsCaller } from '../fairSemaphore.ts';
import { ReadingHost } from './readingHost.ts';
import { ReadingProcess } from './readingProcess.ts';
import { REPORTS_AT_ONCE } from './readQueue.ts';
import { SlowStatements } from './slowStatements.ts';

const { PRIORITY_BELOW_NORMAL, PRIORITY_LOW } = constants.priority;
/** A dashboard needs about ten statements, but the server needs processor cores, too. */
const STATEMENTS_AT_ONCE = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)));

/**
 * Reads an SQLite file in child processes, because only a process can be ended in the middle of a statement. Those of
 * reports have a lower priority: they take what the others leave of the processor.
 */
export class SqliteReader implements Reader {
  readonly atOnce = STATEMENTS_AT_ONCE;
  readonly #host: ReadingHost;
  readonly #quick: ProcessPool;
  readonly #slow: ProcessPool;
  /**
   * Slots for statements. Companies share those of tills and lists, so that none waits for the many lists of another.
   * Requests share those of reports: a small one does not wait for those of its colleagues.
   */
  readonly #slots: Record<ReadPurpose, FairSemaphore> = {
    till: new FairSemaphore(3),
    // As many on a small machine, because a slow search of another company holds its slot for most of a second.
    list: new FairSemaphore(5),
    // Every report can read at any time, and one that is alone can run several statements at once.
    report: new FairSemaphore(
      REPORTS_AT_ONCE + STATEMENTS_AT_ONCE - 1,
      Number.POSITIVE_INFINITY,
      REPORTS_AT_ONCE,
    ),
  };
  /** Lists that were too slow, by company. */
  readonly #slowStatements = new SlowStatements();

  constructor(filename: string) {
    this.#host = new ReadingHost(filename);
    this.#quick = new ProcessPool(this.#host, PRIORITY_BELOW_NORMAL);
    this.#slow = new ProcessPool(this.#host, PRIORITY_LOW);
  }

  read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows> {
    const { purpose, request, signal = Number.POSITIVE_INFINITY } = limits;
    const caller = purpose === 'report' ? request : currentCaller();
    const [pool, fallback] = purpose === 'report' ? [this.#slow, this.#quick] : [this.#quick, this.#slow];
    const run = () => pool.run(process => process.read(sql, values, limits), fallback);
    const runList = () => this.#slowStatements.run(`${caller}: ${sql}`, values, run);
    const work = purpose === 'list' ? runList : run;
    return runAsCaller(caller, () => this.#slots[purpose].run(work, signal));
  }

  /** Ends all processes. Unfinished reads fail. */
  close(): Promise<void> {
    return this.#host.close();
  }
}

/** After a load peak, surplus processes end when they have been idle for so long. */
const MAX_IDLE_MS = 10_000;

/** Reading processes of the same priority. They start when statements wait for them. */
class ProcessPool {
  readonly #host: ReadingHost;
  readonly #priority: number;
  readonly #processes = new Set<ReadingProcess>();
  /** Idle processes with the timer that ends a surplus. The last one is taken first, so that a surplus stays idle. */
  readonly #idle = new Map<ReadingProcess, NodeJS.Timeout>();
  /** Statements that wait for a process, the oldest first. */
  readonly #waiting: PromiseWithResolvers<ReadingProcess>[] = [];
  readonly #starting = new Set<ReadingProcess>();

  constructor(host: ReadingHost, priority: number) {
    this.#host = host;
    this.#priority = priority;
  }

  /** Runs work with a process, or with one of the fallback if this pool can start none. */
  async run<Result>(
    work: (process: ReadingProcess) => Promise<Result>,
    fallback?: ProcessPool,
  ): Promise<Result> {
    let process: ReadingProcess;
    try {
      process = await this.#acquire();
    } catch (error) {
      if (fallback) return fallback.run(work);
      throw error;
    }
    return work(process).finally(() => this.#assign(process));
  }

  #acquire(): Promise<ReadingProcess> {
    const next = Promise.withResolvers<ReadingProcess>();
    this.#waiting.push(next);
    const idle = [...this.#idle.keys()].at(-1);
    if (idle) this.#assign(idle);
    else this.#startMissing();
    return next.promise;
  }

  /** Gives the process to the statement that has waited longest, or keeps it idle. */
  #assign(process: ReadingProcess) {
    this.#removeIdle(process);
    if (!this.#processes.has(process)) return;
    const next = this.#waiting.shift();
    if (next) next.resolve(process);
    else this.#idle.set(process, setTimeout(() => this.#endSurplus(process), MAX_IDLE_MS).unref());
  }

  #removeIdle(process: ReadingProcess) {
    clearTimeout(this.#idle.get(process));
    this.#idle.delete(process);
  }

  #endSurplus(process: ReadingProcess) {
    if (this.#idle.size === 1) return;
    this.#removeIdle(process);
    process.kill(new Error('The process is not needed any more'));
  }

  /** Starts another process if more statements wait than processes are starting. */
  #startMissing() {
    if (this.#starting.size >= this.#waiting.length) return;
    const process = new ReadingProcess(this.#host, this.#priority);
    this.#starting.add(process);
    this.#processes.add(process);
    process.whenReady.then(
      () => {
        this.#starting.delete(process);
        this.#assign(process);
      },
      // `whenEnded` handles it.
      () => {},
    );
    void process.whenEnded.then(error => this.#remove(process, error));
  }

  #remove(process: ReadingProcess, error: Error) {
    this.#processes.delete(process);
    this.#removeIdle(process);
    if (!this.#starting.delete(process)) return this.#startMissing();
    // Where the machine allows no further process, the waiting statements take one of those that are there.
    if (this.#processes.size === 0) for (const next of this.#waiting.splice(0)) next.reject(error);
  }
}
