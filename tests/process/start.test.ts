import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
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

test('a port that is taken ends the second server with a message', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()) };
  const first = await startServer(environment);
  const { status, output } = await runEntry('server/bin/www.ts', environment);
  await first.kill();
  expect(status).toBe(1);
  expect(output).toContain(`Port ${environment.PORT} is already in use`);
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
