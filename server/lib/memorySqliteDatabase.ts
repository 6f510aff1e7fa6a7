import { existsSync, readFileSync } from 'node:fs';
import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Driver, OpenTransaction, SqlValue } from './driver.ts';
import { DatabaseError } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import { mapError, SqliteConnection } from './sqliteConnection.ts';
import { SqliteTransaction } from './sqliteTransaction.ts';

/**
 * In-memory SQLite database for phones: loads the file, and writes it back whole after each change. All instances on
 * the same file share one connection, with a queue: statements wait until the open transaction has ended.
 */
export class MemorySqliteDatabase implements Driver {
  readonly queuedReader = { atOnce: 1, read: (sql: string, values: SqlValue[]) => this.read(sql, values) };
  readonly #state: SqliteFileState;

  constructor(filename = ':memory:') {
    this.#state = states.get(filename) ?? new SqliteFileState(filename);
    this.#state.refs += 1;
    states.set(filename, this.#state);
  }

  read(sql: string, values: SqlValue[] = []) {
    return this.#runQueued(connection => connection.read(sql, values));
  }

  async run(sql: string, values: SqlValue[] = []) {
    const { statement, saved } = await this.#runQueued(connection => {
      const before = versionOf(connection);
      return { statement: connection.run(sql, values), saved: this.#state.persistSince(before) };
    });
    await saved;
    return statement;
  }

  begin(): Promise<OpenTransaction> {
    return this.#state.queue.begin(async release => {
      const { connection } = this.#state;
      connection.run('BEGIN');
      const before = versionOf(connection);
      return new SqliteTransaction(connection, release, () => this.#state.persistSince(before));
    });
  }

  /** The last instance on a file closes the shared connection. */
  async close() {
    // Waits for an open transaction.
    await this.#state.queue.run(() => {}, Number.POSITIVE_INFINITY);
    await this.#state.whenSaved();
    this.#state.refs -= 1;
    if (this.#state.refs > 0) return;
    states.delete(this.#state.filename);
    this.#state.connection.database.close();
  }

  #runQueued<Result>(work: (connection: SqliteConnection) => Result): Promise<Result> {
    return this.#state.queue.run(() => work(this.#state.connection));
  }
}

/** Version of the data, which differs after each change of a row or a table. */
function versionOf(connection: SqliteConnection): string {
  return String(connection.read('SELECT total_changes(), schema_version FROM pragma_schema_version').lists);
}

const states = new Map<string, SqliteFileState>();

/** Connection, queue and pending writes of one file, shared by all its instances in this process. */
class SqliteFileState {
  readonly filename: string;
  readonly queue = new FairSemaphore();
  refs = 0;
  #connection: SqliteConnection | undefined;
  #lastWrite: Promise<void> = Promise.resolve();
  #nextWrite: Promise<void> | undefined;

  constructor(filename: string) {
    this.filename = filename;
    this.#connection = loadFile(filename);
  }

  get connection(): SqliteConnection {
    this.#connection ??= loadFile(this.filename);
    return this.#connection;
  }

  /** Waits until all earlier changes are on disk, also those of other requests: what was read may depend on them. */
  whenSaved(): Promise<void> {
    return this.#lastWrite;
  }

  /** Writes the file only if the data has changed since that version: reads must work even if the disk is full. */
  persistSince(version: string): Promise<void> {
    return versionOf(this.connection) === version ? this.whenSaved() : this.#persist();
  }

  /**
   * Writes the database to the file; changes that wait at the same time share one write. Must be called before the
   * change releases the queue. Otherwise an earlier write that fails could discard the change without an error.
   */
  #persist(): Promise<void> {
    if (this.filename === ':memory:') return Promise.resolve();
    if (!this.#nextWrite) {
      this.#nextWrite = this.#lastWrite.then(() => this.#writeImage());
      this.#lastWrite = this.#nextWrite;
    }
    return this.#nextWrite;
  }

  async #writeImage() {
    try {
      // Waits for an open transaction without a time limit, because the file must not contain half of one.
      const image = await this.queue.run(() => {
        this.#nextWrite = undefined;
        this.#removeFreePages();
        // Updates the statistics of the query planner for tables that have grown much.
        this.connection.database.exec('PRAGMA optimize = 0x10012');
        return this.connection.database.serialize();
      }, Number.POSITIVE_INFINITY);
      await replaceFile(this.filename, image);
    } catch (error) {
      this.#discardChanges();
      throw mapError(error);
    }
  }

  /** Shrinks the database after large deletions, because each change writes all of it, including free pages. */
  #removeFreePages() {
    const [[free = 0, all = 0] = []] = this.connection.read(
      'SELECT freelist_count, page_count FROM pragma_freelist_count, pragma_page_count',
    ).lists;
    if (Number(free) > Number(all) / 2) this.connection.database.exec('VACUUM');
  }

  /**
   * Discards the data in memory after a failed write, because its requests are answered as failed. Later changes may
   * depend on it and are lost as well: those that wait for the next write fail, and so does an open transaction.
   */
  #discardChanges() {
    this.#connection?.database.close();
    this.#connection = undefined;
    this.#nextWrite = undefined;
    this.#lastWrite = Promise.resolve();
  }
}

function loadFile(filename: string): SqliteConnection {
  const connection = new SqliteConnection(':memory:');
  const image = existsSync(filename) && readImage(filename);
  // An empty file is a new database.
  if (image && image.length > 0) connection.database.deserialize(image);
  // Updates the statistics of the query planner. They are written to the file with the next change.
  connection.database.exec('PRAGMA optimize = 0x10002');
  return connection;
}

/** Reads the file after merging the write-ahead log that a desktop may have left beside it. */
function readImage(filename: string): Uint8Array {
  const { database } = new SqliteConnection(filename);
  const [mode] = Object.values(database.prepare('PRAGMA journal_mode = DELETE').get() ?? {});
  database.close();
  if (mode !== 'delete') throw new DatabaseError('Another program has the database open', 'SQLITE_BUSY');
  return readFileSync(filename);
}

/** Replaces a file atomically: after a crash it has either the old or the new content. */
async function replaceFile(filename: string, content: Uint8Array) {
  const directory = dirname(filename);
  await mkdir(directory, { recursive: true });
  const file = await open(`${filename}.new`, 'w');
  try {
    await file.writeFile(content);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(`${filename}.new`, filename);
  // Makes the rename durable. Only logs errors: some phones do not support this, and the file is replaced already.
  await syncDirectory(directory).catch(console.error);
}

async function syncDirectory(path: string) {
  const directory = await open(path, 'r');
  try {
    await directory.sync();
  } finally {
    await directory.close();
  }
}
