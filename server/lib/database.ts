import { dirname, resolve } from 'node:path';
import { settings } from '../config/settings.ts';
import { chmodOwnerOnly } from './chmodOwnerOnly.ts';
import { DbConnection } from './dbConnection.ts';
import { DatabaseError } from './errors.ts';
import { FileSqliteDatabase } from './fileSqliteDatabase.ts';
import { MemorySqliteDatabase } from './memorySqliteDatabase.ts';

/** Database of the server, opened from the settings when this module is first imported. */
export const db = await connect();

async function connect() {
  const { dialect, storage, server } = settings.database;
  if (dialect === 'mysql') {
    const { MysqlDatabase } = await import('./mysqlDatabase.ts');
    return new DbConnection('mysql', new MysqlDatabase(server));
  }
  return new DbConnection('sqlite', openFile(storage));
}

function openFile(storage: string) {
  const folder = resolve('data');
  // Other folders may contain unrelated files.
  if (resolve(dirname(storage)) === folder) chmodOwnerOnly(folder);
  try {
    return settings.phoneDataDir ? new MemorySqliteDatabase(storage) : new FileSqliteDatabase(storage);
  } catch (error) {
    const { message } = error as Error;
    // SQLite reports this error if its log file cannot be created on a full disk.
    const hint = message === 'disk I/O error' ? '. Is the disk full?' : '';
    throw new DatabaseError(
      `The database ${storage} cannot be opened and written: ${message}${hint}`,
      undefined,
      error,
    );
  }
}
