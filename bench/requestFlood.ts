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
import { headers, openShop, restartServerWith, send, server } from './support/server.ts';
import { longestWait, openTill, reportWaits, stopAfter } from './support/smallTill.ts';

// Denial-of-service benchmark: a company with thousands of rows in every table floods the server with its most
// expensive requests. Measures how long the others wait.

/** Simultaneous repetitions of each request. */
const REPEATS = 20;
const REQUEST_TIMEOUT_MS = 2000;
/**
 * Allowed wait of the other company, in milliseconds. Higher than usual, because this load never occurs by accident.
 */
const MAX_WAIT_MS = 1000;
/** Allowed wait as a multiple of the wait without load, for slow machines. */
const MAX_WAIT_RATIO = 20;
const MAX_MEMORY_MB = 2500;

/** Request bodies whose field names are expensive to store or parse. */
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

interface CompanyRequests {
  readings: { path: string }[];
  changes: { method: string; path: string; form: string }[];
}

/** Requests by kind of load. Each address has one or several variants, which are sent together. */
const requestsOf = ({ readings, changes }: CompanyRequests, company: number) => ({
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
  await restartServerWith(database.settings);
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
  // SQLite reads its table statistics only when the database is opened.
  await restartServerWith(settings);
  const known: CompanyRequests = JSON.parse(stdout.trim().split('\n').at(-1) ?? '');

  const till = await openTill();
  // Warm-up: the first requests of a server take longer.
  await longestWait(till, stopAfter(2000));
  const quiet = await longestWait(till, stopAfter(3000));
  for (const [deed, requests] of Object.entries(requestsOf(known, company_id))) {
    const workerData = {
      address: server.address,
      authorization,
      requests,
      times: REPEATS,
      timeout: REQUEST_TIMEOUT_MS,
    };
    let isOver = false;
    const asking = new Worker(new URL('./support/sendAtOnceWorker.ts', import.meta.url), { workerData });
    const asked = once(asking, 'message').finally(() => {
      isOver = true;
    });
    const busy = await longestWait(till, () => isOver);
    await asked;
    reportWaits(
      `${name}: while a company with thousands of everything ${deed}, ${REPEATS} times at once at each of ${requests.length} addresses`,
      busy,
      quiet,
      Math.max(MAX_WAIT_MS, MAX_WAIT_RATIO * quiet),
    );
  }
  const memory = highestMemory();
  if (memory)
    report(`${name}: the server takes ${memory} MB (at most ${MAX_MEMORY_MB})`, memory <= MAX_MEMORY_MB);
}

/** Peak memory of the server in megabytes. 0 if the system is not Linux. */
function highestMemory(): number {
  const file = `/proc/${server.process.pid}/status`;
  if (!existsSync(file)) return 0;
  return Math.round(Number(/VmHWM:\s+(\d+)/.exec(readFileSync(file, 'utf8'))?.[1]) / 1024);
}
