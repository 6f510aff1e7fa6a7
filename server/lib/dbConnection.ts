import { AsyncLocalStorage } from 'node:async_hooks';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { bindParameters, type Parameters } from './bindParameters.ts';
import { type Dialect, mysql, sqlite } from './dialects.ts';
import type {
  Driver,
  OpenTransaction,
  Rows,
  Session,
  SqlValue,
  Statement,
  TransactionOptions,
} from './driver.ts';
import { DatabaseError } from './errors.ts';
import { type ReadOptions, ReadQueue } from './reading/readQueue.ts';
import { retryConflicts } from './retry.ts';

type Work<Result> = () => Promise<Result>;

/** Maximum time in which successive statements may block the event loop. */
const MAX_BLOCKING_MS = 20;

/**
 * Database access with ambient transactions: the transaction is kept in the async context, so that every statement in a
 * nested call belongs to it.
 */
export class DbConnection {
  readonly dialect: Dialect['name'];
  /** Fragments of SQL for the dialect of this database. */
  readonly sql: Dialect;
  readonly #driver: Driver;
  readonly #readQueue: ReadQueue;
  /** The session that runs the statements: a transaction, queued reads or, during start-up, the driver itself. */
  readonly #context = new AsyncLocalStorage<Transaction | Session>();
  #startUp: StartUp | undefined;
  #nextPause = 0;

  constructor(dialect: Dialect['name'], driver: Driver) {
    this.dialect = dialect;
    this.sql = dialect === 'sqlite' ? sqlite : mysql;
    this.#driver = driver;
    this.#readQueue = new ReadQueue(driver.queuedReader);
  }

  get isInTransaction(): boolean {
    return this.#context.getStore() instanceof Transaction;
  }

  /** Runs a SELECT and returns each row as an array of values, in the order of the columns. */
  async selectArrays(sql: string, parameters: Parameters = []): Promise<SqlValue[][]> {
    return (await this.#read(sql, parameters)).lists;
  }

  /** Runs a SELECT and returns the rows as objects. Parameters are ":name" with an object, or "?" with a list. */
  async select<Row extends object>(sql: string, parameters: Parameters = []): Promise<Row[]> {
    const { names, lists } = await this.#read(sql, parameters);
    return lists.map(list => rowOf(names, list) as Row);
  }

  /** Runs a writing statement. */
  async run(sql: string, parameters: Parameters = []): Promise<Statement> {
    const { text, values } = bindParameters(sql, parameters);
    return (await this.#session()).run(text, values);
  }

  /**
   * Runs work in a transaction; nested calls join the outer one. The work must wait for nothing but the database, and
   * must be repeatable: it runs again after a deadlock, for which MySQL rolls back one of the transactions.
   */
  async transaction<Result>(work: Work<Result>, options?: TransactionOptions): Promise<Result> {
    const context = this.#context.getStore();
    if (context instanceof Transaction) return context.join(work);
    if (this.#startUp && context !== this.#driver) await this.#finishStartUp();
    return retryConflicts(() => this.#runTransaction(work, options));
  }

  /**
   * Runs work whose reads may take long, such as a report or a search. They go through the `ReadQueue`, so that they do
   * not delay sales. Writes and transactions work as usual. Call it at the start of a request.
   */
  async queueReads<Result>(work: Work<Result>, options: ReadOptions = {}): Promise<Result> {
    // Uncommitted changes are visible only on the connection of the transaction.
    if (this.#context.getStore()) return work();
    const run: Session['run'] = (sql, values) => this.#driver.run(sql, values);
    return this.#readQueue.run(read => this.#context.run({ read, run }, work), options);
  }

  /** Runs work after the transaction is committed. Errors are logged and do not affect the response. */
  async afterCommit(work: Work<unknown>): Promise<void> {
    const context = this.#context.getStore();
    if (context instanceof Transaction) context.afterCommit.push(work);
    else await runAfterCommit(work);
  }

  /**
   * Runs start-up work, such as migrations, before any other use of the database. If it fails, the next use of the
   * database tries it again first.
   */
  start(work: Work<void>): Promise<void> {
    this.#startUp = { work };
    return this.#finishStartUp();
  }

  close(): Promise<void> {
    return this.#driver.close();
  }

  async #runTransaction<Result>(work: Work<Result>, options?: TransactionOptions): Promise<Result> {
    const session = await this.#driver.begin(options);
    const transaction = new Transaction(session);
    let result: Result;
    try {
      result = await this.#context.run(transaction, () => transaction.join(work));
      await transaction.commit();
    } catch (error) {
      await transaction.rollback();
      throw error;
    }
    for (const task of transaction.afterCommit) await runAfterCommit(task);
    return result;
  }

  async #read(sql: string, parameters: Parameters): Promise<Rows> {
    const { text, values } = bindParameters(sql, parameters);
    return (await this.#session()).read(text, values);
  }

  async #session(): Promise<Session> {
    // SQLite runs synchronously: without a pause, a request with 100,000 statements would block all other requests.
    if (performance.now() > this.#nextPause) {
      await yieldToEventLoop();
      this.#nextPause = performance.now() + MAX_BLOCKING_MS;
    }
    const context = this.#context.getStore();
    if (context instanceof Transaction) return context.session;
    if (this.#startUp && context !== this.#driver) await this.#finishStartUp();
    return context ?? this.#driver;
  }

  /** Runs the start-up work once; concurrent callers wait for the same run. */
  async #finishStartUp(): Promise<void> {
    const startUp = this.#startUp;
    if (!startUp) return;
    startUp.run ??= this.#context.run(this.#driver, startUp.work);
    try {
      await startUp.run;
      this.#startUp = undefined;
    } catch (error) {
      startUp.run = undefined;
      throw error;
    }
  }
}

interface StartUp {
  work: Work<void>;
  run?: Promise<void> | undefined;
}

class Transaction {
  readonly afterCommit: Work<unknown>[] = [];
  readonly #session: OpenTransaction;
  #hasEnded = false;
  #failure: { error: unknown } | undefined;

  constructor(session: OpenTransaction) {
    this.#session = session;
  }

  get session(): Session {
    if (this.#hasEnded) throw new DatabaseError('The transaction of this statement has already ended');
    return this.#session;
  }

  /** Runs a part of the work. If it fails, the transaction cannot commit, even if the caller catches the error. */
  async join<Result>(work: Work<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      this.#failure ??= { error };
      throw error;
    }
  }

  async commit() {
    if (this.#failure) throw this.#failure.error;
    this.#hasEnded = true;
    await this.#session.commit();
  }

  async rollback() {
    this.#hasEnded = true;
    await this.#session.rollback();
  }
}

function rowOf(names: readonly string[], list: SqlValue[]) {
  const row: Record<string, unknown> = {};
  for (let index = 0; index < names.length; index += 1) row[names[index] as string] = list[index];
  return row;
}

async function runAfterCommit(work: Work<unknown>) {
  try {
    await work();
  } catch (error) {
    console.error('Work after a stored change failed:', error);
  }
}
