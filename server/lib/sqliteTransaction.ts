import { DatabaseError } from './errors.ts';
import type { OpenTransaction, SqlValue } from './session.ts';
import type { SqliteEngine } from './sqliteEngine.ts';

/** The transaction that is open on an engine. `leave` lets the next one in, `save` makes a commit lasting. */
export class SqliteTransaction implements OpenTransaction {
  readonly #engine: SqliteEngine;
  readonly #leave: () => void;
  readonly #save: (() => Promise<void>) | undefined;
  #isCommitted = false;

  constructor(engine: SqliteEngine, leave: () => void, save?: () => Promise<void>) {
    this.#engine = engine;
    this.#leave = leave;
    this.#save = save;
  }

  async read(sql: string, values: SqlValue[]) {
    return this.#open().read(sql, values);
  }

  async run(sql: string, values: SqlValue[]) {
    return this.#open().run(sql, values);
  }

  async commit() {
    this.#open().run('COMMIT');
    this.#isCommitted = true;
    this.#leave();
    await this.#save?.();
  }

  /** Takes nothing back after a commit whose save failed: by then the engine may be in the next transaction. */
  async rollback() {
    if (this.#isCommitted) return;
    try {
      if (this.#isOpen) this.#engine.run('ROLLBACK');
    } finally {
      this.#leave();
    }
  }

  /** On a full disk, for instance, the engine rolls back by itself; what follows must not be stored alone. */
  #open() {
    if (this.#isOpen) return this.#engine;
    throw new DatabaseError('The database has rolled the transaction back', 'SQLITE_ERROR');
  }

  get #isOpen() {
    const { database } = this.#engine;
    return database.isOpen && database.isTransaction;
  }
}
