import { connect } from 'node:net';
import {
  createPool,
  type Pool,
  type PoolConnection,
  type PoolOptions,
  type ResultSetHeader,
} from 'mysql2/promise';
import { isConflict } from './errors.ts';
import { FairSemaphore } from './fairSemaphore.ts';
import { mapError, raise } from './mysqlErrors.ts';
import { namesOf, readRows } from './mysqlRows.ts';
import { afterConflicts } from './patiently.ts';
import { READ_SLOTS } from './readQueue.ts';
import type { Driver, OpenTransaction, Reader, Session, SqlValue } from './session.ts';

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

/** All that a server opens: an account may be allowed no more. However many read aside, a sale finds one of the others. */
const CONNECTIONS = 10;

/**
 * On each connection. Every length of a list makes a statement of its own, and the server refuses more than 16382 of all
 * connections together.
 */
const MOST_PREPARED = 400;

/** A MySQL or MariaDB schema, reached through a pool of connections. The first statement opens the first one. */
export class MysqlDatabase implements Driver {
  readonly aside: Reader = {
    atOnce: 1,
    read: (sql, values, { seconds, weigh }) =>
      afterConflicts(() => readRows(this.#pool, limited(sql, seconds), values, weigh)),
  };
  readonly #pool: Pool;
  readonly #alone: Session;
  /** The pool itself lets everybody wait without end. */
  readonly #connections = new FairSemaphore(CONNECTIONS - READ_SLOTS);

  constructor(settings: PoolOptions) {
    this.#pool = openPool(settings);
    this.#alone = sessionOn(this.#pool);
  }

  read(sql: string, values: SqlValue[]) {
    return this.#connections.run(() => afterConflicts(() => readRows(this.#pool, sql, values)));
  }

  run(sql: string, values: SqlValue[]) {
    return this.#connections.run(() => afterConflicts(() => this.#alone.run(sql, values)));
  }

  begin(): Promise<OpenTransaction> {
    return this.#connections.begin(leave => this.#begin(leave));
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
    const session = sessionOn(connection);
    return {
      ...session,
      commit: async () => {
        session.requireWhole();
        await end('COMMIT');
      },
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

const CONNECT_TIMEOUT_MS = 10_000;

/** A SELECT that the server ends after some seconds. MariaDB reads the first comment, and MySQL the second one. */
function limited(sql: string, seconds: number): string {
  const ofMysql = sql.replace('SELECT', `SELECT /*+ MAX_EXECUTION_TIME(${seconds * 1000}) */`);
  return `/*M! SET STATEMENT max_statement_time = ${seconds} FOR */ ${ofMysql}`;
}

const THIS_MACHINE = [
  { address: '127.0.0.1', family: 4 },
  { address: '::1', family: 6 },
];

/**
 * Names are looked up four at a time. While the internet is away, those of outside services take all places for
 * seconds, and a sale would wait behind them for a name that everybody knows.
 */
const connectHere = (port = 3306) =>
  connect({
    port,
    host: 'localhost',
    lookup: (_name, _options, tell) => tell(null, THIS_MACHINE),
    autoSelectFamily: true,
    // An address without a server refuses at once. The pool limits how long a busy one may take.
    autoSelectFamilyAttemptTimeout: CONNECT_TIMEOUT_MS,
    noDelay: true,
    keepAlive: true,
  });

function openPool(settings: PoolOptions): Pool {
  const pool = createPool({
    ...settings,
    charset: 'utf8mb4',
    timezone: '-05:00',
    dateStrings: true,
    decimalNumbers: true,
    jsonStrings: true,
    maxPreparedStatements: MOST_PREPARED,
    connectionLimit: CONNECTIONS,
    connectTimeout: CONNECT_TIMEOUT_MS,
    ...(settings.host === 'localhost' && { stream: () => connectHere(settings.port) }),
  });
  pool.on('connection', connection => {
    for (const statement of CONNECTION_SET_UP) connection.query(statement);
  });
  return pool;
}

function sessionOn(connection: Pool | PoolConnection) {
  let lost: unknown;
  const requireWhole = () => {
    if (lost) throw lost;
  };
  const execute = async (sql: string, values: SqlValue[]) => {
    requireWhole();
    try {
      return await connection.execute({ sql, values, rowsAsArray: true });
    } catch (error) {
      const failure = await mapError(error, connection);
      // The server may have rolled the transaction back already; what followed would be stored alone.
      if (isConflict(failure) && 'release' in connection) lost = failure;
      throw failure;
    }
  };
  return {
    /** Somebody may have caught the failure and gone on. */
    requireWhole,
    read: async (sql: string, values: SqlValue[]) => {
      const [lists, fields] = await execute(sql, values);
      return { names: namesOf(fields), lists: lists as unknown as SqlValue[][] };
    },
    run: async (sql: string, values: SqlValue[]) => {
      const [result] = await execute(sql, values);
      const { insertId, affectedRows } = result as ResultSetHeader;
      return { lastID: insertId, changes: affectedRows };
    },
  };
}
