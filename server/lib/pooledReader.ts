import { batchMessages } from './batchMessages.ts';
import { ChildProgram } from './childProgram.ts';
import type { Reader, ReadLimits, Rows, SqlValue } from './driver.ts';
import { DatabaseError, TooSlowError } from './errors.ts';
import { currentCaller } from './fairSemaphore.ts';
import type { PoolMessage, PoolRequest, PoolResponse } from './poolProcess.ts';
import { STATEMENTS_AT_ONCE } from './readingProcessPool.ts';

/** A process that takes longer to end hangs. */
const CLOSE_TIMEOUT_MS = 5000;

/**
 * Reads an SQLite file through the `ReadingProcessPool`, which runs in a child process: starting another process takes
 * 10 to 60 ms, and would block the server for so long.
 */
export class PooledReader implements Reader {
  readonly atOnce = STATEMENTS_AT_ONCE;
  readonly #filename: string;
  #pool: PoolProcess | undefined;
  #isClosed = false;
  #lastId = 0;

  constructor(filename: string) {
    this.#filename = filename;
  }

  async read(
    sql: string,
    values: SqlValue[],
    { purpose, seconds, signal, countBytes }: ReadLimits,
  ): Promise<Rows> {
    const pool = this.#startedPool();
    this.#lastId += 1;
    const id = this.#lastId;
    const cancel = () => pool.cancel(id);
    signal?.addEventListener('abort', cancel);
    const caller = `${purpose} of ${currentCaller()}`;
    let request: PoolRequest = { id, type: 'read', sql, values, caller, seconds };
    const lists: SqlValue[][] = [];
    try {
      for (;;) {
        signal?.throwIfAborted();
        const { names, rows, bytes, isLast } = await pool.request(request);
        countBytes?.(bytes);
        lists.push(...rows);
        if (isLast) return { names, lists };
        request = { id, type: 'next' };
      }
    } catch (error) {
      cancel();
      signal?.throwIfAborted();
      throw error;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** Ends all processes. Unfinished reads fail. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#pool?.close();
  }

  #startedPool(): PoolProcess {
    if (this.#isClosed) throw new DatabaseError('The database is closed', 'SQLITE_BUSY');
    this.#pool ??= new PoolProcess(this.#filename, () => {
      this.#pool = undefined;
    });
    return this.#pool;
  }
}

/** Handle of the process that runs the pool. */
class PoolProcess extends ChildProgram<PoolRequest[]> {
  readonly #responses = new Map<number, PromiseWithResolvers<PoolResponse>>();
  readonly #sendSoon = batchMessages<PoolRequest>(requests => this.send(requests));
  /** Ids of the reading processes, which would finish their statements after a crash of this one. */
  #pids: number[] = [];
  #error: DatabaseError | undefined;

  constructor(filename: string, onEnd: () => void) {
    super(
      { module: './poolProcess.ts', filename },
      {
        onMessage: message => this.#receive(message as PoolMessage),
        onEnd: error => {
          this.#error = error;
          for (const { reject } of this.#responses.values()) reject(error);
          this.#pids.forEach(kill);
          onEnd();
        },
      },
    );
  }

  async request(request: PoolRequest): Promise<PoolResponse> {
    if (this.#error) throw this.#error;
    const response = Promise.withResolvers<PoolResponse>();
    this.#responses.set(request.id, response);
    this.#sendSoon(request);
    return response.promise;
  }

  /** Ends a read; its response follows when the statement has ended. */
  cancel(id: number) {
    this.#sendSoon({ id, type: 'cancel' });
  }

  /** Disconnects the process, which then ends the reading processes and itself. */
  async close() {
    this.#pids = [];
    if (this.process.connected) this.process.disconnect();
    const timer = setTimeout(() => this.end(), CLOSE_TIMEOUT_MS);
    await this.hasEnded;
    clearTimeout(timer);
  }

  #receive(message: PoolMessage) {
    if (Array.isArray(message)) for (const response of message) this.#settle(response);
    else this.#pids = message.pids;
  }

  #settle(response: PoolResponse) {
    const { id, failure, isTooSlow } = response;
    const read = this.#responses.get(id);
    this.#responses.delete(id);
    if (!failure) read?.resolve(response);
    else read?.reject(isTooSlow ? new TooSlowError() : new DatabaseError(failure.message, failure.code));
  }
}

function kill(pid: number) {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended already.
  }
}
