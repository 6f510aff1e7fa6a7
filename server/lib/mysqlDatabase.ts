import { connect } from 'node:net';
import {
  createPool,
  type Pool,
  type PoolConnection,
  type PoolOptions,
  type ResultSetHeader,
} from 'mysql2/promise';
import type { Driver, OpenTransaction, Reader, Session, SqlValue } from './driver.ts';
import { isTransactionConflict } from './errors.ts';
import { currentCaller, FairSemaphore, runAsCaller } from './fairSemaphore.ts';
import { mapError, throwDatabaseError } from './mysqlErrors.ts';
import { retryConflicts } from './retry.ts';
import { namesOf, streamMysqlRows } from './streamMysqlRows.ts';

/**
 * Limits for a client that hangs during a transaction: waiting for its locks fails after the first time, and the server
 * ends the idle transaction after the second. So it blocks other tills no longer than both together.
 */
const LOCK_TIMEOUT_SECONDS = 3;
const IDLE_TRANSACTION_TIMEOUT_SECONDS = 4;

/** Session settings of every connection: time zone, lock timeout and isolation level. */
const SESSION_SETTINGS = [
  `SET time_zone = '-05:00', innodb_lock_wait_timeout = ${LOCK_TIMEOUT_SECONDS}`,
  'SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED',
];

/** Size of the connection pool; some hosts allow no more. */
const MAX_CONNECTIONS = 10;
/** Connections for queued reads. The others are left for sales. */
const MAX_READ_CONNECTIONS = 6;
/**
 * Number of callers that can always read at the same time. A caller is one purpose of a company, such as its reports,
 * which therefore use at most four connections.
 */
const MIN_READ_CALLERS = 3;

/**
 * Prepared statements per connection. Each length of an IN list needs a statement of its own, and the server allows
 * 16382 for all connections together.
 */
const MAX_PREPARED_STATEMENTS = 400;

/** MySQL or MariaDB schema with a connection pool, which connects on the first statement. */
export class MysqlDatabase implements Driver {
  readonly queuedReader: Reader = {
    atOnce: 1,
    read: async (sql, values, { purpose, seconds, ...limits }) => {
      const limited = withTimeLimit(sql, seconds);
      const read = () => retryConflicts(() => streamMysqlRows(this.#pool, limited, values, limits));
      const caller = `${purpose} of ${currentCaller()}`;
      const release = await runAsCaller(caller, () => this.#readConnections.acquire(limits.signal));
      return this.#connections.run(read, limits.signal).finally(release);
    },
  };
  readonly #pool: Pool;
  readonly #autocommitSession: Session;
  /** Limits the wait for a connection, which the pool itself does not. */
  readonly #connections = new FairSemaphore(MAX_CONNECTIONS);
  readonly #readConnections = new FairSemaphore(
    MAX_READ_CONNECTIONS,
    Number.POSITIVE_INFINITY,
    MIN_READ_CALLERS,
  );

  constructor(settings: PoolOptions) {
    this.#pool = openPool(settings);
    this.#autocommitSession = sessionOn(this.#pool);
  }

  read(sql: string, values: SqlValue[]) {
    return this.#connections.run(() => retryConflicts(() => streamMysqlRows(this.#pool, sql, values)));
  }

  run(sql: string, values: SqlValue[]) {
    return this.#connections.run(() => retryConflicts(() => this.#autocommitSession.run(sql, values)));
  }

  begin(): Promise<OpenTransaction> {
    return this.#connections.begin(release => this.#begin(release));
  }

  async #begin(release: () => void): Promise<OpenTransaction> {
    const connection = await this.#pool.getConnection().catch(throwDatabaseError);
    const end = async (statement: string) => {
      await connection.query(statement).catch(throwDatabaseError);
      // A pooled connection may be idle for hours. Not awaited, because the connection runs its statements in order.
      connection.query('SET wait_timeout = DEFAULT').catch(() => connection.destroy());
      connection.release();
      release();
    };
    const begin = async () => {
      await connection.query(`SET wait_timeout = ${IDLE_TRANSACTION_TIMEOUT_SECONDS}`);
      await connection.query('START TRANSACTION');
    };
    await begin().catch(error => {
      // Otherwise the pool would count it as used forever.
      connection.destroy();
      throwDatabaseError(error);
    });
    const session = sessionOn(connection);
    return {
      ...session,
      commit: async () => {
        session.requireNoConflict();
        await end('COMMIT');
      },
      // A connection that cannot roll back must not return to the pool.
      rollback: () =>
        end('ROLLBACK').catch(() => {
          connection.destroy();
          release();
        }),
    };
  }

  async close() {
    await this.#pool.end();
  }
}

const CONNECT_TIMEOUT_MS = 10_000;

/** Adds a time limit to a SELECT. MariaDB reads the first comment, MySQL the second one. */
function withTimeLimit(sql: string, seconds: number): string {
  const ofMysql = sql.replace('SELECT', `SELECT /*+ MAX_EXECUTION_TIME(${seconds * 1000}) */`);
  return `/*M! SET STATEMENT max_statement_time = ${seconds} FOR */ ${ofMysql}`;
}

const LOOPBACK_ADDRESSES = [
  { address: '127.0.0.1', family: 4 },
  { address: '::1', family: 6 },
];

/**
 * Connects to localhost without a DNS lookup. Node runs only four lookups at a time: without internet, those of
 * external services would block a sale for seconds.
 */
const connectToLocalhost = (port = 3306) =>
  connect({
    port,
    host: 'localhost',
    lookup: (_name, _options, callback) => callback(null, LOOPBACK_ADDRESSES),
    autoSelectFamily: true,
    // An address without a server refuses at once. The pool limits the wait for a busy one.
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
    maxPreparedStatements: MAX_PREPARED_STATEMENTS,
    connectionLimit: MAX_CONNECTIONS,
    connectTimeout: CONNECT_TIMEOUT_MS,
    ...(settings.host === 'localhost' && { stream: () => connectToLocalhost(settings.port) }),
  });
  pool.on('connection', connection => {
    for (const statement of SESSION_SETTINGS) connection.query(statement);
  });
  return pool;
}

function sessionOn(connection: Pool | PoolConnection) {
  let conflict: unknown;
  const requireNoConflict = () => {
    if (conflict) throw conflict;
  };
  const execute = async (sql: string, values: SqlValue[]) => {
    requireNoConflict();
    try {
      return await connection.execute({ sql, values, rowsAsArray: true });
    } catch (error) {
      const failure = await mapError(error, connection);
      // The server may have rolled the transaction back: later statements would be stored without the earlier ones.
      if (isTransactionConflict(failure) && 'release' in connection) conflict = failure;
      throw failure;
    }
  };
  return {
    /** Throws if a statement has failed with a conflict, even if the caller has caught that error. */
    requireNoConflict,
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
