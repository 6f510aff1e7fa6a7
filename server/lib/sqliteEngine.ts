import { DatabaseSync, type DatabaseSyncOptions, type StatementSync } from 'node:sqlite';
import { plainText, sortText } from '../utils/names.ts';
import { DatabaseError, UniqueViolationError } from './errors.ts';
import type { Rows, SqlValue, Statement } from './session.ts';

const MOST_PREPARED = 500;

/** One connection of the SQLite engine, which prepares each statement once and names its failures. */
export class SqliteEngine {
  readonly database: DatabaseSync;
  readonly #prepared = new Map<string, StatementSync>();

  constructor(filename: string, options?: DatabaseSyncOptions) {
    // Rows that go with their parent do so by triggers: files of earlier versions also hold references
    // that nothing may enforce.
    this.database = new DatabaseSync(filename, { enableForeignKeyConstraints: false, ...options });
    // What was forgotten leaves nothing in the file, of which there are copies.
    this.database.exec('PRAGMA secure_delete = ON');
    this.#teach('plain_text', plainText);
    this.#teach('sort_text', sortText);
  }

  read(sql: string, values: SqlValue[] = []): Rows {
    try {
      const statement = this.#prepare(sql);
      const lists = statement.all(...values) as unknown as SqlValue[][];
      return {
        lists,
        // Another process may have added a column since the statement was prepared. Most reads ask for no names.
        get names() {
          return namesOf(statement);
        },
      };
    } catch (error) {
      throw mapError(error);
    }
  }

  /** The same lists one after the other, so that nobody has to hold them all. */
  *each(sql: string, values: SqlValue[]): Generator<SqlValue[], undefined> {
    try {
      yield* this.#prepare(sql).iterate(...values) as unknown as Iterable<SqlValue[]>;
    } catch (error) {
      // The same statement would fail once more when it is run the next time.
      this.#prepared.delete(sql);
      throw mapError(error);
    }
  }

  namesIn(sql: string): string[] {
    return namesOf(this.#prepare(sql));
  }

  run(sql: string, values: SqlValue[] = []): Statement {
    try {
      const { lastInsertRowid, changes } = this.#prepare(sql).run(...values);
      return { lastID: Number(lastInsertRowid), changes: Number(changes) };
    } catch (error) {
      throw mapError(error);
    }
  }

  /** Gives SQL a function of texts. What is no text stays as it is. */
  #teach(name: string, change: (text: string) => string) {
    this.database.function(name, { deterministic: true }, value =>
      typeof value === 'string' ? change(value) : value,
    );
  }

  #prepare(sql: string): StatementSync {
    const known = this.#prepared.get(sql);
    if (known) return known;
    const statement = this.database.prepare(sql);
    statement.setReturnArrays(true);
    const [oldest] = this.#prepared.keys();
    if (oldest !== undefined && this.#prepared.size >= MOST_PREPARED) this.#prepared.delete(oldest);
    this.#prepared.set(sql, statement);
    return statement;
  }
}

const namesOf = (statement: StatementSync) => statement.columns().map(({ name }) => name);

const CODES: [pattern: RegExp, code: string][] = [
  [/FOREIGN KEY constraint failed/i, 'SQLITE_CONSTRAINT_FOREIGNKEY'],
  [/constraint failed/i, 'SQLITE_CONSTRAINT'],
  [/database is locked|busy/i, 'SQLITE_BUSY'],
  [/disk is full/i, 'SQLITE_FULL'],
];

export function mapError(error: unknown): Error {
  const message = error instanceof Error ? error.message : String(error);
  const clash = /UNIQUE constraint failed: (.*)/i.exec(message)?.[1];
  if (clash) {
    const columns = clash.split(', ').map(column => column.slice(column.indexOf('.') + 1));
    return new UniqueViolationError(
      columns.map(field => ({ field, value: undefined })),
      error,
    );
  }
  const code = CODES.find(([pattern]) => pattern.test(message))?.[1] ?? 'SQLITE_ERROR';
  return new DatabaseError(message, code, error);
}
