import { dirname, resolve } from 'node:path';
import { settings } from '../config/settings.ts';
import { DbConnection } from './dbConnection.ts';
import { DatabaseError } from './errors.ts';
import { FileSqliteDatabase } from './fileSqlite.ts';
import { keepPrivate } from './keepPrivate.ts';
import { MemorySqliteDatabase } from './memorySqlite.ts';

/** The server's one connection, made from the settings when the first module asks for it. */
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
  // Any other one may hold more than the records.
  if (resolve(dirname(storage)) === folder) keepPrivate(folder);
  try {
    return settings.phoneDataDir ? new MemorySqliteDatabase(storage) : new FileSqliteDatabase(storage);
  } catch (error) {
    const { message } = error as Error;
    // A file that the engine needs beside the database finds no room, either.
    const hint = message === 'disk I/O error' ? '. Is the disk full?' : '';
    throw new DatabaseError(
      `The database ${storage} cannot be opened and written: ${message}${hint}`,
      undefined,
      error,
    );
  }
}
