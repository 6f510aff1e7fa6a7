import { existsSync, readFileSync } from 'node:fs';
import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { DatabaseError } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import type { Driver, OpenTransaction, SqlValue } from './session.ts';
import { mapError, SqliteEngine } from './sqliteEngine.ts';
import { SqliteTransaction } from './sqliteTransaction.ts';

/**
 * An SQLite file that is kept in memory and written back whole, for phones. Every connection of the process on
 * one file shares its image and takes its turn there: a statement waits until the open transaction has ended.
 */
export class MemorySqliteDatabase implements Driver {
  readonly aside = { atOnce: 1, read: (sql: string, values: SqlValue[]) => this.read(sql, values) };
  readonly #state: SqliteFileState;

  constructor(filename = ':memory:') {
    this.#state = states.get(filename) ?? new SqliteFileState(filename);
    this.#state.refs += 1;
    states.set(filename, this.#state);
  }

  read(sql: string, values: SqlValue[] = []) {
    return this.#inTurn(engine => engine.read(sql, values));
  }

  async run(sql: string, values: SqlValue[] = []) {
    const { statement, saved } = await this.#inTurn(engine => {
      const before = versionOf(engine);
      return { statement: engine.run(sql, values), saved: this.#state.persistSince(before) };
    });
    await saved;
    return statement;
  }

  begin(): Promise<OpenTransaction> {
    return this.#state.queue.begin(async leave => {
      const { engine } = this.#state;
      engine.run('BEGIN');
      const before = versionOf(engine);
      return new SqliteTransaction(engine, leave, () => this.#state.persistSince(before));
    });
  }

  /** The last connection to close takes the image with it; a later one loads the file again. */
  async close() {
    // Lets an open transaction end.
    await this.#state.queue.run(() => {}, Number.POSITIVE_INFINITY);
    await this.#state.saved();
    this.#state.refs -= 1;
    if (this.#state.refs > 0) return;
    states.delete(this.#state.filename);
    this.#state.engine.database.close();
  }

  #inTurn<Result>(work: (engine: SqliteEngine) => Result): Promise<Result> {
    return this.#state.queue.run(() => work(this.#state.engine));
  }
}

/** Differs after every change of a row or a table. */
function versionOf(engine: SqliteEngine): string {
  return String(engine.read('SELECT total_changes(), schema_version FROM pragma_schema_version').lists);
}

const states = new Map<string, SqliteFileState>();

/** What all connections of the process on one file have in common. */
class SqliteFileState {
  readonly filename: string;
  readonly queue = new FairSemaphore();
  refs = 0;
  #engine: SqliteEngine | undefined;
  #lastWrite: Promise<void> = Promise.resolve();
  #nextWrite: Promise<void> | undefined;

  constructor(filename: string) {
    this.filename = filename;
    this.#engine = loadFile(filename);
  }

  get engine(): SqliteEngine {
    this.#engine ??= loadFile(this.filename);
    return this.#engine;
  }

  /** Waits until the file holds all that was changed before, also by others: what was read may stand on it. */
  saved(): Promise<void> {
    return this.#lastWrite;
  }

  /** Where nothing has changed since that version, nothing is written, so that a full disk lets everybody read. */
  persistSince(version: string): Promise<void> {
    return versionOf(this.engine) === version ? this.saved() : this.#persist();
  }

  /**
   * Writes the image to the file. Changes that wait for the file at the same moment share one write. Call it in the
   * turn of the change, or a write that fails meanwhile could take the change with it unnoticed.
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
      // The image must not hold half a transaction, however long that one takes.
      const image = await this.queue.run(() => {
        this.#nextWrite = undefined;
        this.#leaveOutFreePages();
        // Some tables may have grown much since the engine looked how it finds its way through them.
        this.engine.database.exec('PRAGMA optimize = 0x10012');
        return this.engine.database.serialize();
      }, Number.POSITIVE_INFINITY);
      await replaceFile(this.filename, image);
    } catch (error) {
      this.#returnToFile();
      throw mapError(error);
    }
  }

  /** Every change writes the whole image. Where much was deleted, most of it may be room that nothing needs. */
  #leaveOutFreePages() {
    const [[free = 0, all = 0] = []] = this.engine.read(
      'SELECT freelist_count, page_count FROM pragma_freelist_count, pragma_page_count',
    ).lists;
    if (Number(free) > Number(all) / 2) this.engine.database.exec('VACUUM');
  }

  /**
   * What could not be saved is answered as failed, so it must not stay in memory. Whatever came after it stands on it
   * and goes too: the changes that wait for the next write fail with this one, and so does an open transaction.
   */
  #returnToFile() {
    this.#engine?.database.close();
    this.#engine = undefined;
    this.#nextWrite = undefined;
    this.#lastWrite = Promise.resolve();
  }
}

function loadFile(filename: string): SqliteEngine {
  const engine = new SqliteEngine(':memory:');
  const image = existsSync(filename) && readImage(filename);
  // An empty file is a new database.
  if (image && image.length > 0) engine.database.deserialize(image);
  // Lets the engine look how the shop has grown. What it learns reaches the file with the next change.
  engine.database.exec('PRAGMA optimize = 0x10002');
  return engine;
}

/** A desktop leaves its last changes in a file beside the database; the engine brings them home first. */
function readImage(filename: string): Uint8Array {
  const { database } = new SqliteEngine(filename);
  const [mode] = Object.values(database.prepare('PRAGMA journal_mode = DELETE').get() ?? {});
  database.close();
  if (mode !== 'delete') throw new DatabaseError('Another program has the database open', 'SQLITE_BUSY');
  return readFileSync(filename);
}

/** After a crash the file holds either all of the old content or all of the new. */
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
  // The change has happened by now. Not every phone can make the name of the file last at once.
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
