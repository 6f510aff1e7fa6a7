import { AsyncLocalStorage } from 'node:async_hooks';
import { setImmediate as othersTurn } from 'node:timers/promises';
import { bindParameters, type Parameters } from './bindParameters.ts';
import { type Dialect, mysql, sqlite } from './dialects.ts';
import { DatabaseError } from './errors.ts';
import { afterConflicts } from './patiently.ts';
import { type Reading, ReadQueue } from './readQueue.ts';
import type {
  Driver,
  OpenTransaction,
  Rows,
  Session,
  SqlValue,
  Statement,
  TransactionOptions,
} from './session.ts';

type Work<Result> = () => Promise<Result>;

/** How long statements may follow each other before the server looks at anything else, in milliseconds. */
const LONGEST_STINT = 20;

/**
 * The one connection to the database. A transaction is a place: every statement that runs inside, however
 * deep, belongs to it.
 */
export class DbConnection {
  readonly dialect: Dialect['name'];
  /** Pieces of SQL in the words of this database. */
  readonly sql: Dialect;
  readonly #driver: Driver;
  readonly #reads: ReadQueue;
  /** Whose statements these are: of a transaction, of work that reads aside or, on the driver itself, of the start-up. */
  readonly #place = new AsyncLocalStorage<Transaction | Session>();
  #startUp: StartUp | undefined;
  #endOfStint = 0;

  constructor(dialect: Dialect['name'], driver: Driver) {
    this.dialect = dialect;
    this.sql = dialect === 'sqlite' ? sqlite : mysql;
    this.#driver = driver;
    this.#reads = new ReadQueue(driver.aside);
  }

  get isInTransaction(): boolean {
    return this.#place.getStore() instanceof Transaction;
  }

  /** The rows that a statement reads. Parameters are ":name" with a record, or "?" with a list. */
  async select<Row extends object>(sql: string, parameters: Parameters = []): Promise<Row[]> {
    const { names, lists } = await this.#read(sql, parameters);
    return lists.map(list => rowOf(names, list) as Row);
  }

  /** Runs a statement that changes something. */
  async run(sql: string, parameters: Parameters = []): Promise<Statement> {
    const { text, values } = bindParameters(sql, parameters);
    return (await this.#session()).run(text, values);
  }

  /** The same rows as lists of values, in the order of the columns. */
  async lists(sql: string, parameters: Parameters = []): Promise<SqlValue[][]> {
    return (await this.#read(sql, parameters)).lists;
  }

  /**
   * Everything that the work changes is stored, or nothing. Inside another transaction it joins that one.
   * Wait in it for nothing but the database, and expect that it may run again: a MySQL server gives up one of
   * two transactions that meet.
   */
  async transaction<Result>(work: Work<Result>, options?: TransactionOptions): Promise<Result> {
    const place = this.#place.getStore();
    if (place instanceof Transaction) return place.join(work);
    if (this.#startUp && place !== this.#driver) await this.#prepared();
    return afterConflicts(() => this.#runTransaction(work, options));
  }

  /**
   * Work that may have to read for long: a report, a search, a late page. Whoever sells meanwhile does not wait for
   * its reads; its changes and transactions are what they are elsewhere. Say it where a request comes in.
   */
  async aside<Result>(work: Work<Result>, reading: Reading = {}): Promise<Result> {
    // Inside a transaction only its own connection sees what it has changed.
    if (this.#place.getStore()) return work();
    const run: Session['run'] = (sql, values) => this.#driver.run(sql, values);
    return this.#reads.run(read => this.#place.run({ read, run }, work), reading);
  }

  /** Work that must not happen unless the changes are stored. Its failure is logged and changes no answer. */
  async afterCommit(work: Work<unknown>): Promise<void> {
    const place = this.#place.getStore();
    if (place instanceof Transaction) place.followers.push(work);
    else await follow(work);
  }

  /**
   * Runs what a new process has to do once before anything else uses the database. Where that fails, whoever
   * uses the database next tries it again first.
   */
  start(work: Work<void>): Promise<void> {
    this.#startUp = { work };
    return this.#prepared();
  }

  close(): Promise<void> {
    return this.#driver.close();
  }

  async #runTransaction<Result>(work: Work<Result>, options?: TransactionOptions): Promise<Result> {
    const session = await this.#driver.begin(options);
    const transaction = new Transaction(session);
    let result: Result;
    try {
      result = await this.#place.run(transaction, () => transaction.join(work));
      await transaction.commit();
    } catch (error) {
      await transaction.rollback();
      throw error;
    }
    for (const follower of transaction.followers) await follow(follower);
    return result;
  }

  async #read(sql: string, parameters: Parameters): Promise<Rows> {
    const { text, values } = bindParameters(sql, parameters);
    return (await this.#session()).read(text, values);
  }

  async #session(): Promise<Session> {
    // SQLite answers at once: without a pause, a request of a hundred thousand statements would stop the whole server.
    if (performance.now() > this.#endOfStint) {
      await othersTurn();
      this.#endOfStint = performance.now() + LONGEST_STINT;
    }
    const place = this.#place.getStore();
    if (place instanceof Transaction) return place.session;
    if (this.#startUp && place !== this.#driver) await this.#prepared();
    return place ?? this.#driver;
  }

  /** Everybody who comes meanwhile waits for the same run. */
  async #prepared(): Promise<void> {
    const startUp = this.#startUp;
    if (!startUp) return;
    startUp.run ??= this.#place.run(this.#driver, startUp.work);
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
  readonly followers: Work<unknown>[] = [];
  readonly #session: OpenTransaction;
  #isOver = false;
  #failure: { error: unknown } | undefined;

  constructor(session: OpenTransaction) {
    this.#session = session;
  }

  get session(): Session {
    if (this.#isOver) throw new DatabaseError('The transaction of this statement has already ended');
    return this.#session;
  }

  /** Part of the work cannot be taken back alone: when it fails, the whole transaction does, whoever caught it. */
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
    this.#isOver = true;
    await this.#session.commit();
  }

  async rollback() {
    this.#isOver = true;
    await this.#session.rollback();
  }
}

function rowOf(names: readonly string[], list: SqlValue[]) {
  const row: Record<string, unknown> = {};
  for (let index = 0; index < names.length; index += 1) row[names[index] as string] = list[index];
  return row;
}

async function follow(work: Work<unknown>) {
  try {
    await work();
  } catch (error) {
    console.error('Work after a stored change failed:', error);
  }
}
