import { setTimeout as pause } from 'node:timers/promises';
import type { Connection, FieldPacket } from 'mysql2';
import type { Pool, PoolConnection } from 'mysql2/promise';
import type { ReadLimits, Rows, SqlValue } from './driver.ts';
import { TooSlowError } from './errors.ts';
import { throwDatabaseError, toDatabaseError } from './mysqlErrors.ts';
import { rowBytes } from './rowBytes.ts';

/** Time between two attempts to kill a statement. The server ignores one while it still prepares the statement. */
const KILL_INTERVAL_MS = 20;

/**
 * Streams the rows of a query. A cancelled query, or one above the memory limit, is killed. Its connection is kept,
 * because the server counts a closed one until its statement has ended, and may then refuse a new one.
 */
export async function streamMysqlRows(
  pool: Pool,
  sql: string,
  values: SqlValue[],
  { signal, countBytes }: Pick<ReadLimits, 'signal' | 'countBytes'> = {},
): Promise<Rows> {
  const pooled = await pool.getConnection().catch(throwDatabaseError);
  if (signal?.aborted) {
    pooled.release();
    throw signal.reason;
  }
  const connection = pooled.connection as unknown as Connection;
  /** A cancelled statement is running until it has been killed. */
  let state = 'running' as 'running' | 'ended' | 'lost';
  const { promise: result, resolve, reject } = Promise.withResolvers<void>();
  const end = () => {
    if (state === 'running') state = 'ended';
  };
  const fail = (error: unknown) => {
    end();
    reject(isTooSlow(error) ? new TooSlowError() : toDatabaseError(error));
  };
  const lose = (error: unknown) => {
    state = 'lost';
    fail(error);
  };
  const cancel = () => reject(signal?.reason);
  let names: string[] = [];
  const lists: SqlValue[][] = [];
  const addRow = (list: SqlValue[]) => {
    try {
      countBytes?.(rowBytes(list));
      lists.push(list);
    } catch (error) {
      reject(error);
    }
  };
  signal?.addEventListener('abort', cancel);
  // A lost connection is reported only by its own error event.
  connection.on('error', lose);
  connection
    .execute({ sql, values, rowsAsArray: true })
    .on('fields', (fields: FieldPacket[]) => {
      names = namesOf(fields);
    })
    .on('result', addRow)
    .on('error', fail)
    .on('end', () => {
      end();
      resolve();
    });
  try {
    await result;
    return { names, lists };
  } catch (error) {
    if (state === 'running') await killStatement(pool, pooled, () => state === 'running');
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
    if (state === 'ended') {
      connection.off('error', lose);
      pooled.release();
    }
    // Keeps its listener, because another error event without one would end the server.
    else pooled.destroy();
  }
}

/** Kills the statement of a connection, until it has ended or the server cannot be reached. */
async function killStatement(pool: Pool, connection: PoolConnection, isRunning: () => boolean) {
  try {
    while (isRunning()) {
      await pool.query(`KILL QUERY ${connection.threadId}`);
      await pause(KILL_INTERVAL_MS);
    }
    // The last attempt may have come too late, and then ends the next statement of the connection: this one.
    await connection.query('DO 0');
  } catch {
    // The caller destroys a connection whose statement is still running.
  }
}

/** The error numbers of MariaDB and MySQL for a statement that exceeds its time limit. */
const isTooSlow = (error: unknown) => [1969, 3024].includes(Number((error as { errno?: number }).errno));

export const namesOf = (fields: FieldPacket[]) => fields.map(({ name }) => name);
