import {
  createPool,
  type Pool,
  type PoolConnection,
  type ResultSetHeader,
  type RowDataPacket,
} from 'mysql2/promise';
import { afterConflicts } from './afterConflicts.ts';
import { DatabaseError, isConflict, UniqueViolationError } from './errors.ts';
import type { Driver, OpenTransaction, Reader, Row, Session, SqlValue, Statement } from './session.ts';
import { Turnstile } from './turnstile.ts';

interface MysqlSettings {
  host: string;
  port: number;
  user: string;
  password: string;
  database: string;
}

/** What every connection agrees on: the shop's clock, and reads that see what others have committed. */
const CONNECTION_SET_UP = [
  "SET time_zone = '-05:00', innodb_lock_wait_timeout = 10",
  'SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED',
];

/** All that a server opens: an account may be allowed no more. */
const CONNECTIONS = 10;

/**
 * On each connection. Every length of a list makes a statement of its own, and the server refuses more than 16382 of all
 * connections together.
 */
const MOST_PREPARED = 400;

/** A MySQL or MariaDB schema, reached through a pool of connections. The first statement opens the first one. */
export class MysqlDatabase implements Driver, Reader {
  /** Lists and reports together leave four connections: however long others read, a sale finds one of its own. */
  readonly places = 3;
  readonly aside = this;
  readonly #pool: Pool;
  readonly #alone: Session;
  /** The pool itself lets everybody wait without end. */
  readonly #turnstile = new Turnstile(CONNECTIONS);

  constructor(settings: MysqlSettings) {
    this.#pool = openPool(settings);
    this.#alone = sessionOn(this.#pool);
  }

  all(sql: string, values: SqlValue[]) {
    return this.#turnstile.pass(() => afterConflicts(() => this.#alone.all(sql, values)));
  }

  lists(sql: string, values: SqlValue[]) {
    return this.#turnstile.pass(() => afterConflicts(() => this.#alone.lists(sql, values)));
  }

  run(sql: string, values: SqlValue[]) {
    return this.#turnstile.pass(() => afterConflicts(() => this.#alone.run(sql, values)));
  }

  async begin(): Promise<OpenTransaction> {
    const leave = await this.#turnstile.enter();
    try {
      return await this.#begin(leave);
    } catch (error) {
      leave();
      throw error;
    }
  }

  async #begin(leave: () => void): Promise<OpenTransaction> {
    const connection = await this.#pool.getConnection().catch(raise);
    const end = async (statement: string) => {
      await connection.query(statement).catch(raise);
      connection.release();
      leave();
    };
    await connection.query('START TRANSACTION').catch(error => {
      // The pool would count it for ever.
      connection.destroy();
      raise(error);
    });
    return {
      ...sessionOn(connection),
      commit: () => end('COMMIT'),
      // A connection that cannot even roll back is of no use to the next one.
      rollback: () =>
        end('ROLLBACK').catch(() => {
          connection.destroy();
          leave();
        }),
    };
  }

  async close() {
    await this.#pool.end();
  }
}

function openPool(settings: MysqlSettings): Pool {
  const pool = createPool({
    ...settings,
    charset: 'utf8mb4',
    timezone: '-05:00',
    dateStrings: true,
    decimalNumbers: true,
    jsonStrings: true,
    maxPreparedStatements: MOST_PREPARED,
    connectionLimit: CONNECTIONS,
  });
  pool.on('connection', connection => {
    for (const statement of CONNECTION_SET_UP) connection.query(statement);
  });
  return pool;
}

function sessionOn(connection: Pool | PoolConnection): Session {
  let lost: unknown;
  const execute = async (sql: string, values: SqlValue[], rowsAsArray = false): Promise<unknown> => {
    if (lost) throw lost;
    try {
      const [result] = await connection.execute({ sql, values, rowsAsArray });
      return result;
    } catch (error) {
      const failure = await mapError(error, connection);
      // The server has already rolled the transaction back; what followed would be stored alone.
      if (isConflict(failure) && 'release' in connection) lost = failure;
      throw failure;
    }
  };
  return {
    all: async (sql, values) => (await execute(sql, values)) as Row[],
    lists: async (sql, values) => (await execute(sql, values, true)) as SqlValue[][],
    run: async (sql, values): Promise<Statement> => {
      const { insertId, affectedRows } = (await execute(sql, values)) as ResultSetHeader;
      return { lastID: insertId, changes: affectedRows };
    },
  };
}

function raise(error: unknown): never {
  throw toDatabaseError(error);
}

/** A connection that the server closed meanwhile is told in several ways, one of them without a code. */
const LOST = [undefined, 'ECONNRESET', 'EPIPE'];

function toDatabaseError(error: unknown): DatabaseError {
  const { message, code, fatal } = error as Error & { code?: string; fatal?: boolean };
  const known = fatal && LOST.includes(code) ? 'PROTOCOL_CONNECTION_LOST' : code;
  return new DatabaseError(message || 'The database cannot be reached', known, error);
}

async function mapError(error: unknown, connection: Pool | PoolConnection): Promise<Error> {
  const { message, code } = error as Error & { code?: string };
  if (code !== 'ER_DUP_ENTRY') return toDatabaseError(error);
  const key = /for key '(?:.*\.)?(.*)'/.exec(message)?.[1] ?? '';
  return new UniqueViolationError(await columnsOfKey(key, connection), error);
}

/** The server names the key that clashed, not its columns. */
async function columnsOfKey(key: string, connection: Pool | PoolConnection) {
  const [rows] = await connection.execute<RowDataPacket[]>(
    `SELECT DISTINCT column_name AS field, seq_in_index FROM information_schema.statistics
     WHERE table_schema = DATABASE() AND index_name = ? ORDER BY seq_in_index`,
    [key],
  );
  return rows.map(row => ({ field: String(row.field), value: undefined }));
}
