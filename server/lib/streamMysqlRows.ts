import type { Connection, FieldPacket } from 'mysql2';
import type { Pool } from 'mysql2/promise';
import type { ReadLimits, Rows, SqlValue } from './driver.ts';
import { DatabaseError, TooSlowError } from './errors.ts';
import { throwDatabaseError, toDatabaseError } from './mysqlErrors.ts';
import { rowBytes } from './rowBytes.ts';

/** Streams the rows of a query. A cancelled query, or one above the memory limit, is killed with its connection. */
export async function streamMysqlRows(
  pool: Pool,
  sql: string,
  values: SqlValue[],
  { signal, countBytes }: Pick<ReadLimits, 'signal' | 'countBytes'> = {},
): Promise<Rows> {
  const pooled = await pool.getConnection().catch(throwDatabaseError);
  const connection = pooled.connection as unknown as Connection;
  const { promise: end, resolve, reject } = Promise.withResolvers<void>();
  const fail = (error: unknown) => reject(isTooSlow(error) ? new TooSlowError() : toDatabaseError(error));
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
  if (signal?.aborted) cancel();
  // A lost connection is reported only by its own error event.
  connection.on('error', fail);
  connection
    .execute({ sql, values, rowsAsArray: true })
    .on('fields', (fields: FieldPacket[]) => {
      names = namesOf(fields);
    })
    .on('result', addRow)
    .on('error', fail)
    .on('end', resolve);
  const release = () => {
    connection.off('error', fail);
    pooled.release();
  };
  try {
    await end;
  } catch (error) {
    // After a time limit the connection can be reused, because the server has ended the statement itself.
    if (error instanceof TooSlowError) release();
    else pooled.destroy();
    const hasEnded = error instanceof TooSlowError || error instanceof DatabaseError;
    // Without its client, a statement would go on until it has rows to send.
    if (!hasEnded) await pool.query(`KILL ${connection.threadId}`).catch(() => {});
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
  release();
  return { names, lists };
}

/** The error numbers of MariaDB and MySQL for a statement that exceeds its time limit. */
const isTooSlow = (error: unknown) => [1969, 3024].includes(Number((error as { errno?: number }).errno));

export const namesOf = (fields: FieldPacket[]) => fields.map(({ name }) => name);
