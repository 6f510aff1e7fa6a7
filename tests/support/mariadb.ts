import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createConnection } from 'mysql2/promise';
import { freePort } from './freePort.ts';
import { findProgram } from './programs.ts';
import makeTestFolder from './testFolder.ts';

/** Global setup of the "mysql" projects: starts a MariaDB server for this test run and sets the `DB_…` variables. */
export async function setup() {
  // Two projects share one server.
  if (process.env.DB_PORT) return;
  makeTestFolder();
  const directory = mkdtempSync(join(tmpdir(), 'vantiro-mariadb-'));
  const { process: server, environment } = await startMariadb(directory, [
    // Faster commits: the data need not survive a crash of the machine.
    '--innodb-flush-log-at-trx-commit=0',
  ]);
  const stop = () => {
    server.kill('SIGKILL');
    rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
  };
  // An interrupted run skips the teardown. Prepended: the server has to end before the test folder is deleted.
  process.prependOnceListener('exit', stop);
  Object.assign(process.env, environment);
  return stop;
}

/**
 * Starts a MariaDB server with its data in a directory, which is initialized if it is new. Returns the process and the
 * environment variables that connect our server to it.
 */
export async function startMariadb(directory: string, options: readonly string[] = []) {
  const program = findProgram('mysql');
  if (!program) throw new Error('This needs mariadb-server');

  const datadir = join(directory, 'data');
  // Each server needs its own tmpdir: at its start it deletes the temporary tables that it finds there.
  const data = ['--no-defaults', `--datadir=${datadir}`, `--tmpdir=${directory}`];
  if (process.getuid?.() === 0) data.push('--user=root');
  if (!existsSync(datadir)) {
    const install = [...data, '--auth-root-authentication-method=normal'];
    execFileSync('mariadb-install-db', install, { stdio: 'pipe' });
  }

  const port = await freePort();
  const place = [`--socket=${join(directory, 'socket')}`, '--bind-address=127.0.0.1', `--port=${port}`];
  const server = spawn(program, [...data, ...place, ...options], { stdio: 'ignore' });
  await untilReady(server, port);
  return {
    process: server,
    environment: { DB_HOST: '127.0.0.1', DB_PORT: String(port), DB_USERNAME: 'root', DB_PASSWORD: '' },
  };
}

async function untilReady(server: ChildProcess, port: number) {
  while (true) {
    try {
      const connection = await createConnection({ host: '127.0.0.1', port, user: 'root' });
      return await connection.end();
    } catch (error) {
      if ((server.exitCode ?? server.signalCode) !== null) throw error;
      await pause(100);
    }
  }
}
