import { type ChildProcess, spawn } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import type { Reader, ReadLimits, Rows, SqlValue } from './driver.ts';
import { DatabaseError, TooSlowError } from './errors.ts';
import type { ReadRequest, ReadResponse } from './readingProcess.ts';

const PROGRAM = fileURLToPath(new URL('./readingProcess.ts', import.meta.url));

/**
 * Pool of child processes that read an SQLite file without blocking the server. They are processes and not threads,
 * because only a process can be killed in the middle of a statement. They start on demand.
 */
export class ReadingProcessPool implements Reader {
  /** A dashboard needs about ten statements, but the server needs processor cores, too. */
  readonly atOnce = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)));
  readonly #filename: string;
  readonly #processes = new Set<ReadingProcess>();
  #isClosed = false;

  constructor(filename: string) {
    this.#filename = filename;
  }

  async read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows> {
    if (this.#isClosed) throw new DatabaseError('The database is closed');
    try {
      return await this.#acquireProcess().read(sql, values, limits);
    } finally {
      // After a load peak, keeps only as many idle processes as one request needs.
      for (const process of this.#idleProcesses().slice(this.atOnce + 1)) process.end();
    }
  }

  /** Kills all processes. Unfinished reads fail. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#processes].map(process => process.end()));
  }

  /** Returns an idle process and keeps a spare one ready, because a start takes longer than most reads. */
  #acquireProcess(): ReadingProcess {
    const [idle = this.#start(), next] = this.#idleProcesses();
    if (!next) this.#start();
    return idle;
  }

  #idleProcesses(): ReadingProcess[] {
    return [...this.#processes].filter(process => process.isIdle);
  }

  #start(): ReadingProcess {
    const process = new ReadingProcess(this.#filename, () => this.#processes.delete(process));
    this.#processes.add(process);
    return process;
  }
}

/** Handle of one child process, which runs one statement at a time. */
class ReadingProcess {
  #isReading = false;
  readonly #process: ChildProcess;
  readonly #hasEnded: Promise<void>;
  #answer = Promise.withResolvers<ReadResponse>();
  /** Resolves with the first message. The start of the process does not count towards the time limit of a read. */
  readonly #isReady = this.#answer.promise;

  constructor(filename: string, onEnd: () => void) {
    this.#process = spawn(process.execPath, [PROGRAM, filename], {
      // Keeps the secrets of the server out of the process.
      env: {},
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
    });
    // Prevents an unhandled rejection; the next read reports the error.
    this.#isReady.catch(() => {});
    this.#process.on('message', answer => this.#answer.resolve(answer as ReadResponse));
    this.#hasEnded = new Promise(resolve => {
      const fail = (error: Error) => {
        onEnd();
        this.#answer.reject(new DatabaseError(error.message, undefined, error));
        resolve();
      };
      this.#process.on('error', fail);
      this.#process.on('exit', () => fail(new Error('The reading process has ended')));
    });
  }

  get isIdle(): boolean {
    return !this.#isReading && !this.#process.killed;
  }

  async read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows> {
    this.#isReading = true;
    let timer: NodeJS.Timeout | undefined;
    const lists: SqlValue[][] = [];
    try {
      await this.#isReady;
      timer = setTimeout(() => this.#timeOut(), limits.seconds * 1000);
      for (let request: ReadRequest = { sql, values }; ; request = 'next') {
        const { names, rows, bytes, isLast } = await this.#request(request);
        limits.countBytes?.(bytes);
        lists.push(...rows);
        if (isLast) return { names, lists };
      }
    } catch (error) {
      // An unfinished statement would keep SQLite from truncating its write-ahead log.
      if (this.#process.connected) this.#process.send('end');
      throw error;
    } finally {
      clearTimeout(timer);
      this.#isReading = false;
    }
  }

  async end() {
    this.#process.kill('SIGKILL');
    await this.#hasEnded;
  }

  #timeOut() {
    this.#answer.reject(new TooSlowError());
    this.end();
  }

  async #request(request: ReadRequest): Promise<ReadResponse> {
    this.#answer = Promise.withResolvers();
    this.#process.send(request);
    const answer = await this.#answer.promise;
    if (answer.failure) throw new DatabaseError(answer.failure.message, answer.failure.code);
    return answer;
  }
}
