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

// Whether a company that has thousands of everything, and asks for all of it, can stop the others on its server.

/** How often it asks for each address at once. */
const TIMES = 20;
/** In milliseconds. Nobody asks like this by accident, so others may feel it for a moment. */
const MOST_WAIT = 1000;
const MOST_MEGABYTES = 2000;

await measure('SQLite', { DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile });
if (findProgram('mysql')) {
  const directory = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
  const database = await startEmptyMysql(directory, 'lists');
  await moveServer(database.settings);
  await measure('MariaDB', database.settings);
  await database.stop();
  rmSync(directory, { recursive: true, force: true });
} else console.log('  MariaDB is not installed and was skipped');
await server.kill();

async function measure(name: string, settings: Record<string, string>) {
  await openShop();
  const { company_id } = await send('GET', '/api/companies/current');
  const fill = ['bench/support/fillCompany.ts', String(company_id)];
  const { stdout } = await promisify(execFile)(process.execPath, fill, {
    env: { ...process.env, ...settings },
  });
  // The engine looks at its start how much there is of everything.
  await moveServer(settings);
  const paths: string[] = JSON.parse(stdout.trim().split('\n').at(-1) ?? '');
  const workerData = {
    address: server.address,
    headers: { ...headers },
    paths: paths.map(path => `${path}?company_id=${company_id}&limit=5000`),
    times: TIMES,
  };

  const till = await openTill();
  // The first requests of a server take longer.
  await longestWait(till, after(2000));
  const quiet = await longestWait(till, after(3000));
  let isOver = false;
  const asking = new Worker(new URL('./support/askAtOnce.ts', import.meta.url), { workerData });
  const asked = once(asking, 'message').finally(() => {
    isOver = true;
  });
  const busy = await longestWait(till, () => isOver);
  await asked;
  reportWaits(
    `${name}: while a company with thousands of everything asks ${TIMES} times at once for each of ${paths.length} addresses`,
    busy,
    quiet,
    MOST_WAIT,
  );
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
