import type { OpenTransaction, SqlValue } from './driver.ts';
import { DatabaseError } from './errors.ts';
import type { SqliteConnection } from './sqliteConnection.ts';

/** Open transaction on a connection. `release` frees the connection, `save` makes the commit durable. */
export class SqliteTransaction implements OpenTransaction {
  readonly #connection: SqliteConnection;
  readonly #release: () => void;
  readonly #save: (() => Promise<void>) | undefined;
  #isCommitted = false;

  constructor(connection: SqliteConnection, release: () => void, save?: () => Promise<void>) {
    this.#connection = connection;
    this.#release = release;
    this.#save = save;
  }

  async read(sql: string, values: SqlValue[]) {
    return this.#requireOpen().read(sql, values);
  }

  async run(sql: string, values: SqlValue[]) {
    return this.#requireOpen().run(sql, values);
  }

  async commit() {
    this.#requireOpen().run('COMMIT');
    this.#isCommitted = true;
    this.#release();
    await this.#save?.();
  }

  /** Does nothing after a commit whose `save` failed: the connection may already be in the next transaction. */
  async rollback() {
    if (this.#isCommitted) return;
    try {
      if (this.#isOpen) this.#connection.run('ROLLBACK');
    } finally {
      this.#release();
    }
  }

  /** SQLite rolls back by itself on errors such as a full disk. The statements that follow must not be stored alone. */
  #requireOpen() {
    if (this.#isOpen) return this.#connection;
    throw new DatabaseError('The database has rolled the transaction back', 'SQLITE_ERROR');
  }

  get #isOpen() {
    const { database } = this.#connection;
    return database.isOpen && database.isTransaction;
  }
}
