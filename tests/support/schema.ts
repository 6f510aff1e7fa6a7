/*
 * Prepares the database that the tests run on: MySQL first gets the database itself, then
 * `db.start` receives the bootstrap whatever the dialect.
 */
import { settings } from '../../server/config/settings.ts';
import { db } from '../../server/lib/database.ts';
import { bootstrapDatabase } from '../../server/services/databaseBootstrap.ts';

/** Creates the test database, with all tables and the default roles. */
export async function createSchema(): Promise<void> {
  if (db.dialect === 'mysql') {
    const { createConnection } = await import('mysql2/promise');
    // Connects without a database name, because the one in the settings is created only by the
    // query below.
    const { database, ...server } = settings.database.server;
    const connection = await createConnection(server);
    await connection.query(`CREATE DATABASE ${database}`);
    await connection.end();
  }
  await db.start(bootstrapDatabase);
}
