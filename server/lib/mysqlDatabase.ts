import { createPool, type Pool, type PoolConnection, type ResultSetHeader } from 'mysql2/promise';
import { afterConflicts } from './afterConflicts.ts';
import { isConflict } from './errors.ts';
import { mapError, raise } from './mysqlErrors.ts';
import { type Query, readRows } from './mysqlRows.ts';
import type { Driver, OpenTransaction, Reader, Row, Session, SqlValue, Statement } from './session.ts';
import { Turnstile } from './turnstile.ts';
import type { Weigh } from './weight.ts';

interface MysqlSettings {
  host: string;
  port: number;
  user: string;
  password: string;
  database: string;
}

/**
 * In seconds. A machine that stands still holds its locks no longer than both together, however many of its tills wait
 * behind each other: whoever waits gives up after the one time, and the server ends a transaction in which nothing
 * moves after the other.
 */
const LONGEST_WAIT = 3;
const LONGEST_REST = 4;

/** What every connection agrees on: the shop's clock, and reads that see what others have committed. */
const CONNECTION_SET_UP = [
  `SET time_zone = '-05:00', innodb_lock_wait_timeout = ${LONGEST_WAIT}`,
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

  all(sql: string, values: SqlValue[], weigh?: Weigh) {
    return this.#read<Row>({ sql, values }, weigh);
  }

  lists(sql: string, values: SqlValue[], weigh?: Weigh) {
    return this.#read<SqlValue[]>({ sql, values, rowsAsArray: true }, weigh);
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

  #read<Found extends object>(query: Query, weigh?: Weigh): Promise<Found[]> {
    return this.#turnstile.pass(() => afterConflicts(() => readRows<Found>(this.#pool, query, weigh)));
  }

  async #begin(leave: () => void): Promise<OpenTransaction> {
    const connection = await this.#pool.getConnection().catch(raise);
    const end = async (statement: string) => {
      await connection.query(statement).catch(raise);
      // Between two transactions it may rest for hours. Nobody waits for this: what comes next stands behind it.
      connection.query('SET wait_timeout = DEFAULT').catch(() => connection.destroy());
      connection.release();
      leave();
    };
    const begin = async () => {
      await connection.query(`SET wait_timeout = ${LONGEST_REST}`);
      await connection.query('START TRANSACTION');
    };
    await begin().catch(error => {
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
      // The server may have rolled the transaction back already; what followed would be stored alone.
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
