import type { ReadLimits, Rows, SqlValue } from '../driver.ts';
import { DatabaseError, TooSlowError } from '../errors.ts';
import type { HostMessage } from './hostProgram.ts';
import type { ReadRequest, ReadResponse } from './readerProgram.ts';
import type { ReadingHost } from './readingHost.ts';

/**
 * After a cancellation or its time limit, a statement has so long to end by itself, which is cheaper than a new process.
 * The server also receives a response that has arrived while it was busy.
 */
const CANCEL_DELAY_MS = 100;
/**
 * A process that takes longer to start hangs, for instance because the machine allows no more threads. On an overloaded
 * machine, a start can take more than ten seconds.
 */
const START_TIMEOUT_MS = 30_000;
/**
 * If the host takes longer to report the end of a killed process, it hangs. On an overloaded machine, a process with a
 * low priority takes up to ten seconds to end.
 */
const END_TIMEOUT_MS = 20_000;

/** Handle of a process that reads the database, one statement at a time. Decides when a statement has taken too long. */
export class ReadingProcess {
  /** Resolves when the process is ready for its first statement. */
  readonly whenReady: Promise<unknown>;
  readonly #host: ReadingHost;
  readonly #id: number;
  readonly #end = Promise.withResolvers<DatabaseError>();
  #pid: number | undefined;
  /** The next response. The first one tells that the process is ready. */
  #response = Promise.withResolvers<ReadResponse>();
  /** Reason why the process was killed, or has ended. */
  #error: Error | undefined;

  constructor(host: ReadingHost, priority: number) {
    const timer = setTimeout(() => this.kill(new Error('The process does not start')), START_TIMEOUT_MS);
    this.whenReady = this.#response.promise.finally(() => clearTimeout(timer));
    this.#host = host;
    this.#id = host.start(this, priority);
  }

  /** Resolves with the reason when the process has ended. */
  get whenEnded(): Promise<DatabaseError> {
    return this.#end.promise;
  }

  /** Runs a statement. Settles when the process is free for the next one, or has ended. */
  async read(sql: string, values: SqlValue[], { seconds, signal, countBytes }: ReadLimits): Promise<Rows> {
    signal?.throwIfAborted();
    const cancel = (reason: Error) => {
      clearTimeout(timer);
      timer = setTimeout(() => this.kill(reason), CANCEL_DELAY_MS);
    };
    let timer = setTimeout(() => cancel(new TooSlowError()), seconds * 1000);
    const onAbort = () => cancel(signal?.reason);
    signal?.addEventListener('abort', onAbort);
    const lists: SqlValue[][] = [];
    try {
      for (let request: ReadRequest = { sql, values }; ; request = 'next') {
        const { names, rows, bytes, isLast } = await this.#request(request);
        signal?.throwIfAborted();
        countBytes?.(bytes);
        lists.push(...rows);
        if (isLast) return { names, lists };
      }
    } catch (error) {
      // An unfinished statement would keep SQLite from truncating its write-ahead log.
      this.#host.send({ id: this.#id, request: 'end' });
      throw error;
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener('abort', onAbort);
      if (this.#error) await this.whenEnded;
    }
  }

  receive(message: HostMessage) {
    if ('pid' in message) this.#pid = message.pid;
    else if ('response' in message) this.#response.resolve(message.response);
    else this.#finish(message.end);
  }

  /** Called when the host has ended. Kills the process, which would otherwise finish its statement first. */
  abandon(reason: string) {
    killProcess(this.#pid);
    this.#finish(reason);
  }

  async #request(request: ReadRequest): Promise<ReadResponse> {
    if (this.#error) throw this.#error;
    this.#response = Promise.withResolvers();
    const { promise } = this.#response;
    this.#host.send({ id: this.#id, request });
    const response = await promise;
    if (response.failure) throw new DatabaseError(response.failure.message, response.failure.code);
    return response;
  }

  /** Kills the process, because a statement cannot be stopped. */
  kill(reason: Error) {
    if (this.#error) return;
    this.#fail(reason);
    const timer = setTimeout(() => this.#host.kill(), END_TIMEOUT_MS);
    void this.whenEnded.then(() => clearTimeout(timer));
    killProcess(this.#pid);
  }

  #finish(reason: string) {
    // The same read can succeed in another process.
    const error = new DatabaseError(reason, 'SQLITE_BUSY');
    this.#fail(error);
    this.#end.resolve(error);
  }

  #fail(error: Error) {
    this.#error ??= error;
    this.#response.reject(this.#error);
  }
}

function killProcess(pid: number | undefined) {
  try {
    if (pid) process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended already.
  }
}
