import { DatabaseSync, type DatabaseSyncOptions, type StatementSync } from 'node:sqlite';
import { plainText, sortText } from '../utils/text.ts';
import type { Rows, SqlValue, Statement } from './driver.ts';
import { DatabaseError, UniqueViolationError } from './errors.ts';

const MAX_PREPARED_STATEMENTS = 500;

/** SQLite connection that caches prepared statements and converts errors. */
export class SqliteConnection {
  readonly database: DatabaseSync;
  readonly #prepared = new Map<string, StatementSync>();

  constructor(filename: string, options?: DatabaseSyncOptions) {
    // Cascading deletes work by triggers: databases of earlier versions contain foreign keys that must not be
    // enforced.
    this.database = new DatabaseSync(filename, { enableForeignKeyConstraints: false, ...options });
    // Overwrites deleted data with zeros, because the file is copied as a backup.
    this.database.exec('PRAGMA secure_delete = ON');
    this.#addTextFunction('plain_text', plainText);
    this.#addTextFunction('sort_text', sortText);
  }

  read(sql: string, values: SqlValue[] = []): Rows {
    try {
      const statement = this.#prepare(sql);
      const lists = statement.all(...values) as unknown as SqlValue[][];
      return {
        lists,
        // Read late, because another process may have added a column, and on demand, because most reads need no names.
        get names() {
          return namesOf(statement);
        },
      };
    } catch (error) {
      throw mapError(error);
    }
  }

  /** Yields the rows one by one, so that they are never all in memory. */
  *each(sql: string, values: SqlValue[]): Generator<SqlValue[], undefined> {
    try {
      yield* this.#prepare(sql).iterate(...values) as unknown as Iterable<SqlValue[]>;
    } catch (error) {
      // A failed statement would fail again the next time it is run.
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

  /** Adds an SQL function that converts texts and returns other values unchanged. */
  #addTextFunction(name: string, convert: (text: string) => string) {
    this.database.function(name, { deterministic: true }, value =>
      typeof value === 'string' ? convert(value) : value,
    );
  }

  #prepare(sql: string): StatementSync {
    const cached = this.#prepared.get(sql);
    if (cached) return cached;
    const statement = this.database.prepare(sql);
    statement.setReturnArrays(true);
    const [oldest] = this.#prepared.keys();
    if (oldest !== undefined && this.#prepared.size >= MAX_PREPARED_STATEMENTS) this.#prepared.delete(oldest);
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
