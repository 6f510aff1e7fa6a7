import type { Connection, FieldPacket } from 'mysql2';
import type { Pool } from 'mysql2/promise';
import { TooSlowError } from './errors.ts';
import { raise, toDatabaseError } from './mysqlErrors.ts';
import type { Rows, SqlValue } from './session.ts';
import { type Weigh, weightOf } from './weight.ts';

/** Reads row by row, so that what is too much never is in memory. The statement ends with its connection then. */
export async function readRows(pool: Pool, sql: string, values: SqlValue[], weigh?: Weigh): Promise<Rows> {
  const pooled = await pool.getConnection().catch(raise);
  const connection = pooled.connection as unknown as Connection;
  const { promise: end, resolve, reject } = Promise.withResolvers<void>();
  const fail = (error: unknown) => reject(isTooSlow(error) ? new TooSlowError() : toDatabaseError(error));
  let names: string[] = [];
  const lists: SqlValue[][] = [];
  const take = (list: SqlValue[]) => {
    try {
      weigh?.(weightOf(list));
      lists.push(list);
    } catch (error) {
      reject(error);
    }
  };
  // Only the connection tells that it was lost.
  connection.on('error', fail);
  connection
    .execute({ sql, values, rowsAsArray: true })
    .on('fields', (fields: FieldPacket[]) => {
      names = namesOf(fields);
    })
    .on('result', take)
    .on('error', fail)
    .on('end', resolve);
  const release = () => {
    connection.off('error', fail);
    pooled.release();
  };
  try {
    await end;
  } catch (error) {
    // The server has ended a slow statement itself, so that its connection can be used again.
    if (error instanceof TooSlowError) release();
    else pooled.destroy();
    throw error;
  }
  release();
  return { names, lists };
}

/** MariaDB and MySQL have a number each for a statement that has taken all of its time. */
const isTooSlow = (error: unknown) => [1969, 3024].includes(Number((error as { errno?: number }).errno));

export const namesOf = (fields: FieldPacket[]) => fields.map(({ name }) => name);
