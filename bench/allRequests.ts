import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Worker } from 'node:worker_threads';
import { findProgram } from '../tests/support/programs.ts';
import { startEmptyMysql } from './support/emptyMysql.ts';
import { report } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';
import { headers, moveServer, openShop, send, server } from './support/server.ts';
import { after, longestWait, openTill, reportWaits } from './support/smallTill.ts';

// Whether a company that has thousands of everything, and sends the worst of all requests, can stop the others on its
// server.

/** How often it sends each request at once. */
const TIMES = 20;
/** How long it waits for an answer, in milliseconds. */
const PATIENCE = 2000;
/** The longest wait, in milliseconds. Nobody asks like this by accident, so others may feel it. */
const MOST_WAIT = 1000;
/** On a busy machine it may be longer: so many times that of a quiet hour. */
const MOST_TIMES = 20;
const MOST_MEGABYTES = 2500;

/** Forms whose names are made to take much room, or long to read. */
const HOSTILE_FORMS = {
  'multipart/form-data; boundary=end': ['a[4294967294]', 'a[x]']
    .map(name => `--end\r\ncontent-disposition: form-data; name="${name}"\r\n\r\nx\r\n`)
    .concat('--end--\r\n')
    .join(''),
  'application/x-www-form-urlencoded': Array(1000)
    .fill(`a${'[b]'.repeat(30)}=x`)
    .join('&'),
  'application/json': JSON.stringify(
    Array.from({ length: 980 }, (_, row) =>
      Object.fromEntries(Array.from({ length: 48 }, (_, name) => [` ${row}-${name}`, 0])),
    ),
  ),
};

interface Known {
  readings: { path: string }[];
  changes: { method: string; path: string; form: string }[];
}

/** What the company sends. Of each request there may be several forms, which go out together. */
const requestsOf = ({ readings, changes }: Known, company: number) => ({
  'reads everything': readings.map(({ path }) =>
    ['GET', 'HEAD'].map(method => ({ method, path: `${path}?company_id=${company}&limit=5000` })),
  ),
  'changes everything': changes.map(({ form, ...request }) => [
    { ...request, type: 'application/json', body: form },
  ]),
  'sends forms that are made to do harm': changes.map(({ method, path }) =>
    Object.entries(HOSTILE_FORMS).map(([type, body]) => ({ method, path, type, body })),
  ),
});

await measure('SQLite', { DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile });
if (findProgram('mysql')) {
  const directory = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
  const database = await startEmptyMysql(directory, 'requests');
  await moveServer(database.settings);
  await measure('MariaDB', database.settings);
  await database.stop();
  rmSync(directory, { recursive: true, force: true });
} else console.log('  MariaDB is not installed and was skipped');
await server.kill();

async function measure(name: string, settings: Record<string, string>) {
  await openShop();
  const { authorization = '' } = headers;
  const { company_id } = await send('GET', '/api/companies/current');
  const fill = ['bench/support/fillCompany.ts', String(company_id), authorization];
  const { stdout } = await promisify(execFile)(process.execPath, fill, {
    env: { ...process.env, ...settings },
    maxBuffer: Number.POSITIVE_INFINITY,
  });
  // The engine looks at its start how much there is of everything.
  await moveServer(settings);
  const known: Known = JSON.parse(stdout.trim().split('\n').at(-1) ?? '');

  const till = await openTill();
  // The first requests of a server take longer.
  await longestWait(till, after(2000));
  const quiet = await longestWait(till, after(3000));
  for (const [deed, requests] of Object.entries(requestsOf(known, company_id))) {
    const workerData = { address: server.address, authorization, requests, times: TIMES, patience: PATIENCE };
    let isOver = false;
    const asking = new Worker(new URL('./support/askAtOnce.ts', import.meta.url), { workerData });
    const asked = once(asking, 'message').finally(() => {
      isOver = true;
    });
    const busy = await longestWait(till, () => isOver);
    await asked;
    reportWaits(
      `${name}: while a company with thousands of everything ${deed}, ${TIMES} times at once at each of ${requests.length} addresses`,
      busy,
      quiet,
      Math.max(MOST_WAIT, MOST_TIMES * quiet),
    );
  }
  const memory = highestMemory();
  if (memory)
    report(`${name}: the server takes ${memory} MB (at most ${MOST_MEGABYTES})`, memory <= MOST_MEGABYTES);
}

/** That the server has ever had, in megabytes, as Linux tells it. */
function highestMemory(): number {
  const file = `/proc/${server.process.pid}/status`;
  if (!existsSync(file)) return 0;
  return Math.round(Number(/VmHWM:\s+(\d+)/.exec(readFileSync(file, 'utf8'))?.[1]) / 1024);
}
