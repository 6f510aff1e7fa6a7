import { type ChildProcess, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { createConnection } from 'mysql2/promise';
import { startMariadb } from '../../tests/support/mariadb.ts';

/** Starts a MariaDB server with the application's empty tables. Returns its connection settings. */
export async function startEmptyMysql(directory: string, DB_NAME: string, options?: readonly string[]) {
  const { process: database, environment } = await startMariadb(directory, options);
  // Stops the database if the benchmark fails.
  process.once('exit', () => database.kill());
  const { DB_HOST: host, DB_PORT: port } = environment;
  const connection = await createConnection({ host, port: Number(port), user: 'root' });
  await connection.query(`CREATE DATABASE ${DB_NAME}`);
  await connection.query(`USE ${DB_NAME}`);
  const settings = { ...environment, DB_DIALECT: 'mysql', DB_NAME };
  const env = { ...process.env, ...settings };
  execFileSync(process.execPath, ['scripts/dbMysql.ts'], { env, stdio: 'inherit' });
  const stop = async () => {
    await connection.end();
    await end(database);
  };
  return { connection, settings, stop };
}

export async function end(database: ChildProcess) {
  const ended = once(database, 'exit');
  database.kill('SIGTERM');
  await ended;
}
