import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createConnection } from 'mysql2/promise';
import { freePort } from './freePort.ts';
import { findProgram } from './programs.ts';

/** Starts a database server for this test run alone and tells the tests where it is. */
export async function setup() {
  const program = findProgram('mysql');
  if (!program) throw new Error('The tests on MySQL need mariadb-server');

  const directory = mkdtempSync(join(tmpdir(), 'vantiro-mariadb-'));
  const data = ['--no-defaults', `--datadir=${join(directory, 'data')}`];
  if (process.getuid?.() === 0) data.push('--user=root');
  execFileSync('mariadb-install-db', [...data, '--auth-root-authentication-method=normal'], {
    stdio: 'pipe',
  });

  const port = await freePort();
  const server = spawn(
    program,
    [
      ...data,
      `--socket=${join(directory, 'socket')}`,
      '--bind-address=127.0.0.1',
      `--port=${port}`,
      // Nobody needs this data after a power cut.
      '--innodb-flush-log-at-trx-commit=0',
    ],
    { stdio: 'ignore' },
  );
  const stop = () => {
    server.kill('SIGKILL');
    rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
  };
  // An interrupted run never comes to its end.
  process.once('exit', stop);
  await untilReady(port);

  Object.assign(process.env, { DB_HOST: '127.0.0.1', DB_PORT: port, DB_USERNAME: 'root', DB_PASSWORD: '' });
  return stop;
}

async function untilReady(port: number) {
  const deadline = Date.now() + 30_000;
  while (true) {
    try {
      const connection = await createConnection({ host: '127.0.0.1', port, user: 'root' });
      return await connection.end();
    } catch (error) {
      if (Date.now() > deadline) throw error;
      await pause(100);
    }
  }
}
