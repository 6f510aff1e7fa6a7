import { settings } from '../config/settings.ts';
import { DbConnection } from './dbConnection.ts';
import { FileSqliteDatabase } from './fileSqlite.ts';
import { MemorySqliteDatabase } from './memorySqlite.ts';

/** The server's one connection, made from the settings when the first module asks for it. */
export const db = await connect();

async function connect() {
  const { dialect, storage, server } = settings.database;
  if (dialect === 'mysql') {
    const { MysqlDatabase } = await import('./mysqlDatabase.ts');
    return new DbConnection('mysql', new MysqlDatabase(server));
  }
  const Database = settings.phoneDataDir ? MemorySqliteDatabase : FileSqliteDatabase;
  return new DbConnection('sqlite', new Database(storage));
}
