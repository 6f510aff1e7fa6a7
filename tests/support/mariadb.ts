import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createConnection } from 'mysql2/promise';
import { freePort } from './freePort.ts';
import { findProgram } from './programs.ts';
import makeTestFolder from './testFolder.ts';

/** Starts a database server for this test run alone and tells the tests where it is. */
export async function setup() {
  // Two projects share it.
  if (process.env.DB_PORT) return;
  makeTestFolder();
  const directory = mkdtempSync(join(tmpdir(), 'vantiro-mariadb-'));
  const { process: server, environment } = await startMariadb(directory, [
    // Nobody needs this data after a power cut.
    '--innodb-flush-log-at-trx-commit=0',
  ]);
  const stop = () => {
    server.kill('SIGKILL');
    rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
  };
  // An interrupted run never comes to its end. As long as the server runs, nobody can delete its folder.
  process.prependOnceListener('exit', stop);
  Object.assign(process.env, environment);
  return stop;
}

/** A database server on the files of a directory, which may be new, and the settings that lead to it. */
export async function startMariadb(directory: string, options: readonly string[] = []) {
  const program = findProgram('mysql');
  if (!program) throw new Error('This needs mariadb-server');

  const datadir = join(directory, 'data');
  // In a common folder, each server that starts would delete the temporary tables of those that run.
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
