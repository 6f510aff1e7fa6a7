import type { Pool, PoolConnection, RowDataPacket } from 'mysql2/promise';
import { DatabaseError, UniqueViolationError } from './errors.ts';

export function throwDatabaseError(error: unknown): never {
  throw toDatabaseError(error);
}

/** Codes of fatal errors on a connection that the server has closed; one such error has no code. */
const LOST_CONNECTION_CODES = [undefined, 'ECONNRESET', 'EPIPE'];

export function toDatabaseError(error: unknown): DatabaseError {
  const { message, code, fatal } = error as Error & { code?: string; fatal?: boolean };
  const known = fatal && LOST_CONNECTION_CODES.includes(code) ? 'PROTOCOL_CONNECTION_LOST' : code;
  return new DatabaseError(message || 'The database cannot be reached', known, error);
}

export async function mapError(error: unknown, connection: Pool | PoolConnection): Promise<Error> {
  const { message, code } = error as Error & { code?: string };
  if (code !== 'ER_DUP_ENTRY') return toDatabaseError(error);
  const key = /for key '(?:.*\.)?(.*)'/.exec(message)?.[1] ?? '';
  return new UniqueViolationError(await columnsOfKey(key, connection), error);
}

/** Looks up the columns of a violated unique key, of which the server reports only the name. */
async function columnsOfKey(key: string, connection: Pool | PoolConnection) {
  const [rows] = await connection.execute<RowDataPacket[]>(
    `SELECT DISTINCT column_name AS field, seq_in_index FROM information_schema.statistics
     WHERE table_schema = DATABASE() AND index_name = ? ORDER BY seq_in_index`,
    [key],
  );
  return rows.map(row => ({ field: String(row.field), value: undefined }));
}
