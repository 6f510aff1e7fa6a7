import { loadEnvironmentFile } from '../server/config/environmentFile.ts';
import { settings } from '../server/config/settings.ts';
import { exitOnError } from './exitOnError.ts';

/** Creates or completes the tables, first roles and permissions of a MySQL or MariaDB schema. */
exitOnError(loadEnvironmentFile);
process.env.DB_DIALECT = 'mysql';
const { database, host, port } = exitOnError(() => settings.database.server);
const { db } = await import('../server/lib/database.ts');
const { bootstrapDatabase } = await import('../server/services/databaseBootstrap.ts');

try {
  await db.start(bootstrapDatabase);
  console.log(`The schema "${database}" at ${host}:${port} is ready.`);
} catch (error) {
  console.error(
    `The schema "${database}" at ${host}:${port} could not be prepared:`,
    (error as Error).message,
  );
  process.exitCode = 1;
}
await db.close();
