// First: the server starts on this database when its module is loaded.
import './largeDatabase.ts';
import { findProgram } from '../../tests/support/programs.ts';
import { startLargeMysql } from './largeMysql.ts';
import { moveServer, server, signIn } from './server.ts';

/** Measures the large shop on SQLite, and then on MariaDB where that is installed. */
export async function onBothDatabases(measure: (database: 'SQLite' | 'MariaDB') => Promise<void>) {
  await signIn();
  await measure('SQLite');
  if (findProgram('mysql')) {
    const database = await startLargeMysql();
    await moveServer(database.settings);
    await measure('MariaDB');
    await database.stop();
  } else console.log('  MariaDB is not installed and was skipped');
  await server.kill();
}
