import type { Connection } from 'mysql2';
import type { Pool } from 'mysql2/promise';
import { raise, toDatabaseError } from './mysqlErrors.ts';
import type { SqlValue } from './session.ts';
import { type Weigh, weightOf } from './weight.ts';

export interface Query {
  sql: string;
  values: SqlValue[];
  rowsAsArray?: boolean;
}

/** Reads row by row, so that what is too much never is in memory. The statement ends with its connection then. */
export async function readRows<Found extends object>(
  pool: Pool,
  query: Query,
  weigh?: Weigh,
): Promise<Found[]> {
  const pooled = await pool.getConnection().catch(raise);
  const connection = pooled.connection as unknown as Connection;
  const { promise: end, resolve, reject } = Promise.withResolvers<void>();
  const fail = (error: unknown) => reject(toDatabaseError(error));
  const rows: Found[] = [];
  const take = (row: Found) => {
    try {
      weigh?.(weightOf(Object.values(row)));
      rows.push(row);
    } catch (error) {
      reject(error);
    }
  };
  // Only the connection tells that it was lost.
  connection.on('error', fail);
  connection.execute(query).on('result', take).on('error', fail).on('end', resolve);
  try {
    await end;
  } catch (error) {
    pooled.destroy();
    throw error;
  }
  connection.off('error', fail);
  pooled.release();
  return rows;
}
