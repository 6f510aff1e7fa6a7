/*
 * Runs the server's `main.ts` as on a phone, in a temporary copy of its runtime directory, and
 * checks first start, failed start, full disk and migration of an old database. A test prepares
 * the files under `server/data`, starts the process, talks to it over HTTP and, after killing it,
 * inspects the log or the database. Since data lies next to the code, a fresh directory for each
 * test keeps them independent.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { ROOT } from '../support/root.ts';
import { startServer } from '../support/serverProcess.ts';

/** Runtime directory of a phone, with the server's code and no data yet. */
let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'vantiro-phone-'));
  // The server is copied because `.env` and `data` are created inside its folder. The rest is only
  // linked, which spares copying the packages.
  cpSync(join(ROOT, 'server'), join(home, 'server'), { recursive: true, filter: isCode });
  for (const name of ['package.json', 'node_modules', 'shared'])
    symlinkSync(join(ROOT, name), join(home, name));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

/** False for the data of a server that runs from this working copy. */
const isCode = (path: string) => !['.env', 'data', 'uploads'].includes(basename(path));

const inHome = (...path: string[]) => join(home, 'server', ...path);
const log = () => readFileSync(inHome('data', 'mobile-startup.log'), 'utf8');

async function startPhone(environment: Record<string, string> = {}) {
  // Values of the caller come last and win over the port and the empty secret.
  return startServer({ PORT: String(await freePort()), JWT_SECRET: '', ...environment }, inHome('main.ts'));
}

test('a new phone creates its secrets and its database, and serves requests', async () => {
  // The setting names another folder, yet the files are expected in the runtime directory below.
  const phone = await startPhone({ LUMIDORA_MOBILE_DATA_DIR: '/elsewhere' });
  const workspace = await fetch(`${phone.address}/api/network/workspace`).then(response => response.json());
  await phone.kill();

  expect(workspace.data.port).toBe(Number(new URL(phone.address).port));
  expect(statSync(inHome('.env')).mode & 0o777).toBe(0o600);
  expect(statSync(inHome('data', 'lumidora.sqlite')).size).toBeGreaterThan(0);
  // Without the `m` flag, `^` matches only at the very start of the log, so the boot line has to
  // be the first.
  expect(log()).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z boot runtimeRoot=/);
  expect(log()).toContain(`server listening host=0.0.0.0 port=${workspace.data.port}`);
});

test('a phone that cannot start says why in its log and stays alive without listening', async () => {
  const phone = await startPhone({ RUN_MODE: 'staging' });
  await expect(fetch(`${phone.address}/health`)).rejects.toThrow();
  // A null exit code means that the process has not ended, so the failed request above is not due
  // to a crash.
  expect(phone.process.exitCode).toBeNull();
  await phone.kill();
  expect(log()).toMatch(/startup failed Error: RUN_MODE/);
});

const ana = { username: 'ana', email: 'ana@shop.co', full_name: 'Ana', password: 'secret-1' };
const FULL = { status: 507, message: 'The disk of the server is full' };

test('with a full disk a phone still serves reads, and says why it stores nothing', async () => {
  const send = async ({ address }: { address: string }, path: string, body: object, token = '') => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
    const reply = await fetch(address + path, { method: 'POST', headers, body: JSON.stringify(body) });
    const { message, data } = await reply.json();
    return { status: reply.status, message, data };
  };
  // The account has to be stored while the disk still has space, as the phone started later can
  // only read it.
  const before = await startPhone();
  expect(await send(before, '/api/auth/register', ana)).toMatchObject({ status: 201 });
  await before.kill();
  fillDisk();

  const phone = await startPhone();
  // Signing in must work without storing anything; only the new category is refused.
  const { status, data } = await send(phone, '/api/auth/login', ana);
  expect(status).toBe(200);
  expect(await send(phone, '/api/categories', { name: 'Granos' }, data.token)).toMatchObject(FULL);
  const read = await fetch(`${phone.address}/api/categories`, {
    headers: { authorization: `Bearer ${data.token}` },
  });
  expect(read.status).toBe(200);
  await phone.kill();
});

test('a phone without enough space to migrate an old database says so', async () => {
  // Comes before `fillDisk`, which puts its links into the data folder that this call creates.
  makeOldDatabase(1);
  fillDisk();
  const phone = await startPhone();
  // The phone still listens after the failed migration, and a request gets the reason with status
  // 507.
  const reply = await fetch(`${phone.address}/api/auth/login-companies`);
  expect({ status: reply.status, ...(await reply.json()) }).toMatchObject(FULL);
  await phone.kill();
});

/** Makes writes to the database image and the log fail as on a full disk. */
function fillDisk() {
  // Every write to `/dev/full` fails with ENOSPC. An existing file is removed first, as a link
  // cannot replace it, while `lumidora.sqlite` itself stays readable.
  for (const name of ['lumidora.sqlite.new', 'mobile-startup.log']) {
    rmSync(inHome('data', name), { force: true });
    symlinkSync('/dev/full', inHome('data', name));
  }
}

// `left` lists the usernames that remain, in order of their ids. The seed user goes only if its
// company has neither another user nor a sale; otherwise all its users stay.
test.for([
  { others: 0, left: [], said: 'legacy mobile seed removed' },
  { others: 1, left: ['seed', 'ana'], said: 'retained because company has other users' },
  { others: 0, sales: 1, left: ['seed'], said: 'retained because company has sold' },
])(
  'the old seed records of a company with $others other users: $said',
  async ({ others, sales, left, said }) => {
    makeOldDatabase(others, sales);
    const phone = await startPhone();
    await phone.kill();
    const database = new DatabaseSync(inHome('data', 'lumidora.sqlite'));
    const users = database.prepare('SELECT username FROM users ORDER BY user_id').all();
    expect(users.map(({ username }) => username)).toEqual(left);
    expect(log()).toContain(said);
  },
);

/** Creates a database of an early phone version, whose tables lack most columns. */
function makeOldDatabase(otherUsers: number, sales = 0) {
  // Fails if the folder exists, so it has to run before the first start of a phone.
  mkdirSync(inHome('data'));
  const database = new DatabaseSync(inHome('data', 'lumidora.sqlite'));
  // The seed user has the same address as its company. The first company gets id 1, on which the
  // inserts below rely.
  database.exec(`
    CREATE TABLE companies (company_id INTEGER PRIMARY KEY AUTOINCREMENT, name VARCHAR(255) NOT NULL, email VARCHAR(255));
    CREATE TABLE users (user_id INTEGER PRIMARY KEY AUTOINCREMENT, username VARCHAR(50) NOT NULL UNIQUE,
      password_hash VARCHAR(255) NOT NULL, email VARCHAR(255), company_id INTEGER REFERENCES companies (company_id));
    INSERT INTO companies (name, email) VALUES ('Lumidora Local', 'admin@lumidora.local');
    INSERT INTO users (username, password_hash, email, company_id) VALUES ('seed', 'x', 'admin@lumidora.local', 1)`);
  if (otherUsers)
    database.exec(
      "INSERT INTO users (username, password_hash, email, company_id) VALUES ('ana', 'x', 'ana@shop.co', 1)",
    );
  // The sales table exists only in this case, so the removal of the seed must also cope with a
  // database without it.
  if (sales)
    database.exec(`
      CREATE TABLE pos_sales (sale_id INTEGER PRIMARY KEY AUTOINCREMENT, company_id INTEGER NOT NULL);
      INSERT INTO pos_sales (company_id) VALUES (1)`);
  database.close();
}
