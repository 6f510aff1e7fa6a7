import { setTimeout as pause } from 'node:timers/promises';
import type { Connection, FieldPacket } from 'mysql2';
import type { Pool } from 'mysql2/promise';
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
  const { promise: end, resolve, reject } = Promise.withResolvers<void>();
  let isRunning = true;
  let isLost = false;
  const fail = (error: unknown) => {
    isRunning = false;
    reject(isTooSlow(error) ? new TooSlowError() : toDatabaseError(error));
  };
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
  const cancel = () => reject(signal?.reason);
  signal?.addEventListener('abort', cancel);
  // A lost connection is reported only by its own error event.
  const lose = (error: unknown) => {
    isLost = true;
    fail(error);
  };
  connection.on('error', lose);
  connection
    .execute({ sql, values, rowsAsArray: true })
    .on('fields', (fields: FieldPacket[]) => {
      names = namesOf(fields);
    })
    .on('result', addRow)
    .on('error', fail)
    .on('end', () => {
      isRunning = false;
      resolve();
    });
  try {
    await end;
    return { names, lists };
  } catch (error) {
    const isCancelled = isRunning;
    while (isRunning && (await killQuery(pool, connection))) await pause(KILL_INTERVAL_MS);
    // An attempt that came too late would end the next statement of this connection instead.
    if (isCancelled && !isRunning) await pooled.query('DO 0').catch(() => {});
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
    // A lost connection keeps its listener, because another error event without one would end the server.
    if (isRunning || isLost) pooled.destroy();
    else {
      connection.off('error', lose);
      pooled.release();
    }
  }
}

/** Returns false if the server cannot be reached. */
const killQuery = (pool: Pool, { threadId }: Connection) =>
  pool.query(`KILL QUERY ${threadId}`).then(
    () => true,
    () => false,
  );

/** The error numbers of MariaDB and MySQL for a statement that exceeds its time limit. */
const isTooSlow = (error: unknown) => [1969, 3024].includes(Number((error as { errno?: number }).errno));

export const namesOf = (fields: FieldPacket[]) => fields.map(({ name }) => name);
