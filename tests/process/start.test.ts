import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { runEntry, startServer } from '../support/serverProcess.ts';

const directory = mkdtempSync(join(tmpdir(), 'vantiro-start-'));
afterAll(() => rmSync(directory, { recursive: true, force: true }));

const sqlite = { DB_DIALECT: 'sqlite', DB_STORAGE: join(directory, 'shop.sqlite') };

test.for([
  { problem: 'no token secret', setting: 'JWT_SECRET', environment: { JWT_SECRET: '' } },
  { problem: 'an unknown run mode', setting: 'RUN_MODE', environment: { RUN_MODE: 'staging' } },
  { problem: 'an impossible port', setting: 'PORT', environment: { PORT: '70000' } },
  { problem: 'a port that is none', setting: 'PORT', environment: { PORT: '30OO' } },
  { problem: 'an unknown database', setting: 'DB_DIALECT', environment: { DB_DIALECT: 'sqlit' } },
  {
    problem: 'a nameless proxy',
    setting: 'TRUSTED_PROXIES',
    environment: { TRUSTED_PROXIES: '10.0.0.5, ?' },
  },
  { problem: 'an unknown zone', setting: 'Bogota', environment: { LUMIDORA_BUSINESS_TIME_ZONE: 'Bogota' } },
  { problem: 'no place for its file', setting: directory, environment: { DB_STORAGE: directory } },
])('with $problem the web entry ends with status 1 and names $setting', async ({ setting, environment }) => {
  const { status, output } = await runEntry('server/bin/www.ts', { ...sqlite, ...environment });
  expect(status).toBe(1);
  expect(output.trim().split('\n')).toEqual([expect.stringContaining(setting)]);
});

/** As an administrator, only another user meets a closed folder. */
const AS_ANYBODY = 'if (process.getuid() === 0) process.setuid(65534);';
const ON_OLD_NODE = "Object.defineProperty(process, 'versions', { value: { node: '12.22.9' } });";

test.for([
  { problem: 'no right to write', before: AS_ANYBODY, sentence: 'may not write to' },
  { problem: 'an old Node.js', before: ON_OLD_NODE, sentence: 'needs Node.js 16 or newer' },
])('with $problem "npm start" installs nothing and says so in one sentence', ({ before, sentence }) => {
  const folder = join(directory, sentence);
  mkdirSync(folder);
  copyFileSync('scripts/run.cjs', join(folder, 'run.cjs'));
  chmodSync(directory, 0o755);
  chmodSync(folder, 0o555);
  const { status, stderr } = run(folder, '-e', `${before} require('./run.cjs')`);
  chmodSync(folder, 0o755);
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(sentence)]);
});

test('with settings that nobody can read "npm start" names their file', () => {
  const folder = join(directory, 'unreadable');
  mkdirSync(join(folder, '.env'), { recursive: true });
  const { status, stderr } = run(folder, resolve('scripts/start.ts'));
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(join(folder, '.env'))]);
});

/** Ends in the middle, as on a full disk. */
const HALF_A_BUILD = `
  const { appendFileSync, mkdirSync, writeFileSync } = require('node:fs');
  const place = process.argv.indexOf('--outDir');
  const folder = place > 0 ? process.argv[place + 1] : 'public/client';
  mkdirSync(folder, { recursive: true });
  writeFileSync(folder + '/index.html', '');
  appendFileSync('builds', 'x');
  process.exit(1);`;

test('"npm start" builds the client again when the last build came to no end', () => {
  const folder = join(directory, 'half-built');
  const program = join(folder, 'node_modules/vite/bin/vite.js');
  mkdirSync(dirname(program), { recursive: true });
  mkdirSync(join(folder, 'public'));
  writeFileSync(program, HALF_A_BUILD);
  // Should it go on without a build, it ends at this.
  writeFileSync(join(folder, '.env'), 'PORT=none\n');
  for (const builds of ['x', 'xx']) {
    expect(run(folder, resolve('scripts/start.ts')).status).toBe(1);
    expect(readFileSync(join(folder, 'builds'), 'utf8')).toBe(builds);
  }
});

const run = (cwd: string, ...options: string[]) =>
  spawnSync(process.execPath, options, { cwd, encoding: 'utf8' });

test('a server that finds no room beside its database asks whether the disk is full', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()), JWT_SECRET: 'secret', RUN_MODE: 'test' };
  const first = await startServer(environment);
  first.process.kill('SIGTERM');
  await once(first.process, 'close');
  const { status, stderr } = spawnSync(
    'sh',
    ['-c', 'ulimit -f 0; exec "$0" server/bin/www.ts', process.execPath],
    {
      env: { ...process.env, ...environment },
      encoding: 'utf8',
    },
  );
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringMatching(/shop\.sqlite .*Is the disk full\?$/)]);
});

test('a port that is taken ends the second server with a message', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()) };
  const first = await startServer(environment);
  const { status, output } = await runEntry('server/bin/www.ts', environment);
  await first.kill();
  expect(status).toBe(1);
  expect(output).toContain(`Port ${environment.PORT} is already in use`);
});

test('a server whose log finds no room on the disk works on', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()), JWT_SECRET: 'secret', RUN_MODE: 'test' };
  const log = openSync('/dev/full', 'w');
  const server = spawn(process.execPath, ['server/bin/www.ts'], {
    env: { ...process.env, ...environment },
    stdio: ['ignore', log, log],
  });
  const ended = once(server, 'close');
  const ask = () => fetch(`http://127.0.0.1:${environment.PORT}/health`).catch(() => undefined);
  while (server.exitCode === null && !(await ask())) await pause(20);
  // Each answer is a line of the log.
  expect((await ask())?.status).toBe(200);
  expect((await ask())?.status).toBe(200);
  server.kill();
  expect(await ended).toEqual([0, null]);
});

test('a signal ends the server with status 0', async () => {
  const server = await startServer({ ...sqlite, PORT: String(await freePort()) });
  server.process.kill('SIGTERM');
  const [status] = await once(server.process, 'close');
  expect(status).toBe(0);
});

test('without its MySQL server the web entry listens and says that the database is away', async () => {
  const nobody = String(await freePort());
  const server = await startServer({ DB_HOST: '127.0.0.1', DB_PORT: nobody, PORT: String(await freePort()) });
  const health = await fetch(`${server.address}/health`);
  const companies = await fetch(`${server.address}/api/auth/login-companies`);
  await server.kill();
  expect(health.status).toBe(200);
  expect(companies.status).toBe(503);
});
