import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { isBusy } from './errors.ts';
import { FairSemaphore, PATIENCE } from './fairSemaphore.ts';
import { keepPrivate } from './keepPrivate.ts';
import { patiently } from './patiently.ts';
import { ReadingProcesses } from './readingProcesses.ts';
import type { Driver, OpenTransaction, SqlValue, TransactionOptions } from './session.ts';
import { SqliteEngine } from './sqliteEngine.ts';
import { SqliteTransaction } from './sqliteTransaction.ts';

/** After so many changes, and then whenever there were twice as many. */
const FIRST_LOOK = 200;

/**
 * An SQLite file that the engine itself keeps on disk. One connection writes, one change or transaction at a
 * time; another one reads the last committed state, also while a transaction is open. What may take long is read
 * by other processes.
 */
export class FileSqliteDatabase implements Driver {
  readonly aside: ReadingProcesses;
  readonly #writer: SqliteEngine;
  readonly #reader: SqliteEngine;
  readonly #writing = new FairSemaphore();
  #isLasting = true;
  #nextLook = FIRST_LOOK;

  constructor(filename: string) {
    mkdirSync(dirname(filename), { recursive: true, mode: 0o700 });
    this.#writer = new SqliteEngine(filename);
    // The engine makes the files beside the database like this one. A crash may have left some.
    keepPrivate(filename, `${filename}-wal`, `${filename}-shm`);
    // Nobody waits for this server yet, so that it can wait for another one that holds the file.
    this.#writer.database.exec(`PRAGMA busy_timeout = ${PATIENCE}`);
    // With both settings, what was answered survives a power cut.
    this.#writer.database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
    // Lets the engine look how the shop has grown, so that it chooses the right indexes.
    this.#writer.database.exec('BEGIN IMMEDIATE; PRAGMA optimize = 0x10002; COMMIT');
    this.#writer.database.exec('PRAGMA busy_timeout = 0');
    this.#reader = new SqliteEngine(filename, { readOnly: true, timeout: 1000 });
    this.aside = new ReadingProcesses(filename);
  }

  async read(sql: string, values: SqlValue[]) {
    return this.#reader.read(sql, values);
  }

  /** Another process may hold the file for a moment. */
  run(sql: string, values: SqlValue[]) {
    return this.#writing.run(() => {
      this.#lookHowMuchThereIs();
      this.#makeLasting(true);
      return patiently(() => this.#writer.run(sql, values), isBusy);
    });
  }

  begin({ isRepairable = false }: TransactionOptions = {}): Promise<OpenTransaction> {
    return this.#writing.begin(async leave => {
      this.#lookHowMuchThereIs();
      this.#makeLasting(!isRepairable);
      await patiently(() => this.#writer.run('BEGIN IMMEDIATE'), isBusy);
      return new SqliteTransaction(this.#writer, leave);
    });
  }

  /**
   * The engine finds its way through a table by how large it was when it looked last. Where one has grown from a row to
   * thousands since, a sum of milliseconds takes minutes. Other connections learn of it when the schema changes.
   */
  #lookHowMuchThereIs() {
    const changes = Number(this.#writer.read('SELECT total_changes()').lists[0]?.[0]);
    if (changes < this.#nextLook) return;
    this.#nextLook = 2 * changes;
    const { database } = this.#writer;
    try {
      database.exec('PRAGMA optimize = 0x10012');
      database.exec('BEGIN IMMEDIATE; CREATE VIEW grown AS SELECT 1; DROP VIEW grown; COMMIT');
    } catch {
      // The disk is full, or another process writes. What comes next tells it where that matters.
      if (database.isTransaction) database.exec('ROLLBACK');
    }
  }

  /** Whether the next commit waits for the disk. The first one that does also brings those before it there. */
  #makeLasting(isLasting: boolean) {
    if (isLasting === this.#isLasting) return;
    this.#writer.database.exec(`PRAGMA synchronous = ${isLasting ? 'FULL' : 'NORMAL'}`);
    this.#isLasting = isLasting;
  }

  /** The writer ends last: only then does the engine bring the last changes home from the file beside the database. */
  async close() {
    await this.aside.close();
    this.#reader.database.close();
    this.#writer.database.close();
  }
}
