import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { DatabaseError } from './errors.ts';
import type { Answer, Question } from './readingThread.ts';
import type { Reader, Rows, SqlValue } from './session.ts';
import type { Weigh } from './weight.ts';

/** The thread that sells needs a core too. */
const MOST_OF_ONE_COMPANY = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)));

/** Threads that read an SQLite file while this one does something else. They start when they are needed. */
export class ReadingThreads implements Reader {
  readonly places = MOST_OF_ONE_COMPANY + 1;
  readonly #filename: string;
  readonly #threads = new Set<ReadingThread>();
  #isClosed = false;

  constructor(filename: string) {
    this.#filename = filename;
  }

  async read(sql: string, values: SqlValue[], weigh?: Weigh): Promise<Rows> {
    if (this.#isClosed) throw new DatabaseError('The database is closed');
    return this.#freeThread().read(sql, values, weigh);
  }

  /** Reads that are not done yet fail; each thread ends with the statement that it is at. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#threads].map(thread => thread.end()));
  }

  /** To start one takes longer than most reads, so the next one is always there before somebody needs it. */
  #freeThread(): ReadingThread {
    const [free = this.#start(), next] = [...this.#threads].filter(thread => !thread.isBusy);
    if (!next) this.#start();
    return free;
  }

  #start(): ReadingThread {
    const thread = new ReadingThread(this.#filename, () => this.#threads.delete(thread));
    this.#threads.add(thread);
    return thread;
  }
}

/** One of the threads, which answers one question at a time. */
class ReadingThread {
  isBusy = false;
  readonly #worker: Worker;
  #answer: PromiseWithResolvers<Answer> | undefined;

  constructor(filename: string, onEnd: () => void) {
    this.#worker = new Worker(new URL('./readingThread.ts', import.meta.url), { workerData: filename });
    this.#worker.on('message', (answer: Answer) => this.#answer?.resolve(answer));
    const fail = (error: Error) => {
      onEnd();
      this.#answer?.reject(new DatabaseError(error.message, undefined, error));
    };
    this.#worker.on('error', fail);
    this.#worker.on('exit', () => fail(new Error('The reading thread has ended')));
  }

  async read(sql: string, values: SqlValue[], weigh?: Weigh): Promise<Rows> {
    this.isBusy = true;
    const lists: SqlValue[][] = [];
    try {
      for (let question: Question = { sql, values }; ; question = 'next') {
        const { names, rows, weight, isLast } = await this.#ask(question);
        weigh?.(weight);
        lists.push(...rows);
        if (isLast) return { names, lists };
      }
    } catch (error) {
      // A statement that nobody ends keeps the engine from tidying up the file.
      this.#worker.postMessage('end');
      throw error;
    } finally {
      this.isBusy = false;
    }
  }

  async end() {
    await this.#worker.terminate();
  }

  async #ask(question: Question): Promise<Answer> {
    this.#answer = Promise.withResolvers();
    this.#worker.postMessage(question);
    const answer = await this.#answer.promise;
    if (answer.failure) throw new DatabaseError(answer.failure.message, answer.failure.code);
    return answer;
  }
}
