import { type ChildProcess, spawn } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { DatabaseError, TooSlowError } from './errors.ts';
import type { Answer, Question } from './readingProcess.ts';
import type { Reader, ReadLimits, Rows, SqlValue } from './session.ts';

const PROGRAM = fileURLToPath(new URL('./readingProcess.ts', import.meta.url));

/**
 * Processes that read an SQLite file while this one does something else. Unlike a thread, a process can be ended in the
 * middle of a statement. They start when they are needed.
 */
export class ReadingProcesses implements Reader {
  /** A dashboard reads ten sums, and the process that sells needs a core too. */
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
      return await this.#freeProcess().read(sql, values, limits);
    } finally {
      // A rush leaves no more of them than one request needs.
      for (const process of this.#findFree().slice(this.atOnce + 1)) process.end();
    }
  }

  /** Reads that are not done yet fail. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#processes].map(process => process.end()));
  }

  /** A start takes longer than most reads, so there is always one process more than are needed. */
  #freeProcess(): ReadingProcess {
    const [free = this.#start(), next] = this.#findFree();
    if (!next) this.#start();
    return free;
  }

  #findFree(): ReadingProcess[] {
    return [...this.#processes].filter(process => process.isFree);
  }

  #start(): ReadingProcess {
    const process = new ReadingProcess(this.#filename, () => this.#processes.delete(process));
    this.#processes.add(process);
    return process;
  }
}

/** One of the processes, which answers one question at a time. */
class ReadingProcess {
  #isReading = false;
  readonly #process: ChildProcess;
  readonly #hasEnded: Promise<void>;
  #answer = Promise.withResolvers<Answer>();
  /** The first message comes when the process has started, which can take longer than a statement may. */
  readonly #isReady = this.#answer.promise;

  constructor(filename: string, onEnd: () => void) {
    this.#process = spawn(process.execPath, [PROGRAM, filename], {
      // It needs none of the secrets.
      env: {},
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
    });
    // The next read fails with it.
    this.#isReady.catch(() => {});
    this.#process.on('message', answer => this.#answer.resolve(answer as Answer));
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

  get isFree(): boolean {
    return !this.#isReading && !this.#process.killed;
  }

  async read(sql: string, values: SqlValue[], { weigh, seconds }: ReadLimits): Promise<Rows> {
    this.#isReading = true;
    let timer: NodeJS.Timeout | undefined;
    const lists: SqlValue[][] = [];
    try {
      await this.#isReady;
      timer = setTimeout(() => this.#giveUp(), seconds * 1000);
      for (let question: Question = { sql, values }; ; question = 'next') {
        const { names, rows, weight, isLast } = await this.#ask(question);
        weigh?.(weight);
        lists.push(...rows);
        if (isLast) return { names, lists };
      }
    } catch (error) {
      // A statement that nobody ends keeps the engine from tidying up the file.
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

  #giveUp() {
    this.#answer.reject(new TooSlowError());
    this.end();
  }

  async #ask(question: Question): Promise<Answer> {
    this.#answer = Promise.withResolvers();
    this.#process.send(question);
    const answer = await this.#answer.promise;
    if (answer.failure) throw new DatabaseError(answer.failure.message, answer.failure.code);
    return answer;
  }
}
