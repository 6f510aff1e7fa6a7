// Must be the first import: `server.ts` starts the server on this database.
import './largeDatabase.ts';
import { findProgram } from '../../tests/support/programs.ts';
import { startLargeMysql } from './largeMysql.ts';
import { restartServerWith, server, signIn } from './server.ts';

/** Measures the large shop on SQLite, and then on MariaDB if it is installed. */
export async function onBothDatabases(measure: (database: 'SQLite' | 'MariaDB') => Promise<void>) {
  await signIn();
  await measure('SQLite');
  if (findProgram('mysql')) {
    const database = await startLargeMysql();
    await restartServerWith(database.settings);
    await measure('MariaDB');
    await database.stop();
  } else console.log('  MariaDB is not installed and was skipped');
  await server.kill();
}
