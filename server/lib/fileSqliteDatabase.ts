import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { chmodOwnerOnly } from './chmodOwnerOnly.ts';
import type { Driver, OpenTransaction, SqlValue, TransactionOptions } from './driver.ts';
import { isBusy } from './errors.ts';
import { FairSemaphore, WAIT_TIMEOUT_MS } from './fairSemaphore.ts';
import { SqliteReader } from './reading/sqliteReader.ts';
import { retry } from './retry.ts';
import { SqliteConnection } from './sqliteConnection.ts';
import { SqliteTransaction } from './sqliteTransaction.ts';

/** Number of changes before the first update of the statistics. It doubles for each further update. */
const FIRST_STATISTICS_UPDATE = 200;

/**
 * SQLite database on disk, in write-ahead log mode. One connection writes, one change or transaction at a time; another
 * one reads the last committed state, even during a transaction. Queued reads run in child processes.
 */
export class FileSqliteDatabase implements Driver {
  readonly queuedReader: SqliteReader;
  readonly #writer: SqliteConnection;
  readonly #reader: SqliteConnection;
  readonly #writeLock = new FairSemaphore();
  #isDurable = true;
  #nextStatisticsUpdate = FIRST_STATISTICS_UPDATE;

  constructor(filename: string) {
    mkdirSync(dirname(filename), { recursive: true, mode: 0o700 });
    this.#writer = new SqliteConnection(filename);
    // SQLite creates its log files with the permissions of the database. A crash may have left older ones.
    chmodOwnerOnly(filename, `${filename}-wal`, `${filename}-shm`);
    // Blocking is harmless during start-up, so this waits if another server has locked the file.
    this.#writer.database.exec(`PRAGMA busy_timeout = ${WAIT_TIMEOUT_MS}`);
    // Both settings together make every answered change survive a power cut.
    this.#writer.database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
    // Updates the statistics by which the query planner chooses indexes.
    this.#writer.database.exec('BEGIN IMMEDIATE; PRAGMA optimize = 0x10002; COMMIT');
    this.#writer.database.exec('PRAGMA busy_timeout = 0');
    this.#reader = new SqliteConnection(filename, { readOnly: true, timeout: 1000 });
    this.queuedReader = new SqliteReader(filename);
  }

  async read(sql: string, values: SqlValue[]) {
    return this.#reader.read(sql, values);
  }

  /** Retries while another process has locked the file. */
  run(sql: string, values: SqlValue[]) {
    return this.#writeLock.run(() => {
      this.#updateStatistics();
      this.#setDurability(true);
      return retry(() => this.#writer.run(sql, values), isBusy);
    });
  }

  begin({ isRepairable = false }: TransactionOptions = {}): Promise<OpenTransaction> {
    return this.#writeLock.begin(async release => {
      this.#updateStatistics();
      this.#setDurability(!isRepairable);
      await retry(() => this.#writer.run('BEGIN IMMEDIATE'), isBusy);
      return new SqliteTransaction(this.#writer, release);
    });
  }

  /**
   * Updates the statistics of the query planner. If a table grows from one row to thousands without this, a sum can
   * take minutes instead of milliseconds. Other connections reload the statistics only after a schema change.
   */
  #updateStatistics() {
    const changes = Number(this.#writer.read('SELECT total_changes()').lists[0]?.[0]);
    if (changes < this.#nextStatisticsUpdate) return;
    this.#nextStatisticsUpdate = 2 * changes;
    const { database } = this.#writer;
    try {
      database.exec('PRAGMA optimize = 0x10012');
      database.exec('BEGIN IMMEDIATE; CREATE VIEW grown AS SELECT 1; DROP VIEW grown; COMMIT');
    } catch {
      // Ignores a full disk or a locked file: the change that follows reports such errors.
      if (database.isTransaction) database.exec('ROLLBACK');
    }
  }

  /** Sets if commits wait for the disk. A commit that does also makes all earlier ones durable. */
  #setDurability(isDurable: boolean) {
    if (isDurable === this.#isDurable) return;
    this.#writer.database.exec(`PRAGMA synchronous = ${isDurable ? 'FULL' : 'NORMAL'}`);
    this.#isDurable = isDurable;
  }

  /** Closes the writer last, because only the last connection merges the write-ahead log into the database. */
  async close() {
    await this.queuedReader.close();
    this.#reader.database.close();
    this.#writer.database.close();
  }
}
