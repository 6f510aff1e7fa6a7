import type { Pool, PoolConnection, RowDataPacket } from 'mysql2/promise';
import { DatabaseError, UniqueViolationError } from './errors.ts';

export function raise(error: unknown): never {
  throw toDatabaseError(error);
}

/** A connection that the server closed meanwhile is told in several ways, one of them without a code. */
const LOST = [undefined, 'ECONNRESET', 'EPIPE'];

export function toDatabaseError(error: unknown): DatabaseError {
  const { message, code, fatal } = error as Error & { code?: string; fatal?: boolean };
  const known = fatal && LOST.includes(code) ? 'PROTOCOL_CONNECTION_LOST' : code;
  return new DatabaseError(message || 'The database cannot be reached', known, error);
}

export async function mapError(error: unknown, connection: Pool | PoolConnection): Promise<Error> {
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
