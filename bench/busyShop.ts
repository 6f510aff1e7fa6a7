// Must be the first import: `server.ts` starts the server on this database.
import './support/largeDatabase.ts';
import { execFileSync } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { medianBy, report } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';
import { post, restartServerWith, send, server, signIn } from './support/server.ts';

// Response times in a large shop where people sell and open lists, while a third of them read the sales of a year. On
// Linux also with two processor cores, as on a small server.

const PEOPLE = 20;
const PAUSE_MS = 1000;
const MEASURING_MS = 20_000;
/** Allowed ratio to the times of the same people without dashboards. Shorter times always pass. */
const MAX_RATIO = 2;
const UNNOTICED_MS = 50;

const place = { location_id: 1, terminal_id: 1, payment_method_id: 1 };
const sale = { ...place, total_amount: 1000, saleItems: [{ product_id: 1, quantity: 1, unit_price: 1000 }] };
const YEAR = '/api/dashboard/admin/stats?type=range&startDate=2025-10-01&endDate=2026-09-30';
const requests = {
  sale: () => post('/api/pos-cash/sales', sale),
  'list of sales': () => send('GET', '/api/pos-sales?limit=20'),
  'list of products': () => send('GET', '/api/products?limit=20'),
  dashboard: () => send('GET', YEAR),
};
type Name = keyof typeof requests;
const SHORT = ['sale', 'list of sales', 'list of products'] as const;

await signIn();
const arrival = { movement_type: 'IN', reference_type: 'ADJUSTMENT', quantity: 1_000_000 };
await post('/api/stockMovements', { ...arrival, ...place, product_id: 1 });
await compareTimes();
if (process.platform === 'linux') {
  // The next server inherits the two cores.
  execFileSync('taskset', ['--all-tasks', '--cpu-list', '--pid', '0,1', String(process.pid)]);
  await restartServerWith({ DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile });
  await compareTimes();
}
await server.kill();

async function compareTimes() {
  await timesOfPeople({ duration: 5000 });
  const quiet = await timesOfPeople();
  const busy = await timesOfPeople({ withDashboards: true });
  for (const name of SHORT) {
    const [floor, spent] = [quiet, busy].map(times => medianBy(times[name], time => time)) as [
      number,
      number,
    ];
    report(
      `${availableParallelism()} cores: a ${name} takes ${spent.toFixed(0)} ms while colleagues read dashboards, and ` +
        `${floor.toFixed(0)} ms otherwise (at most ${MAX_RATIO} times as long, or ${UNNOTICED_MS} ms)`,
      spent <= Math.max(floor * MAX_RATIO, UNNOTICED_MS),
    );
  }
  console.log(`  They read ${busy.dashboard.length} dashboards of a year in ${MEASURING_MS / 1000} seconds`);
}

async function timesOfPeople({ withDashboards = false, duration = MEASURING_MS } = {}) {
  const times: Record<Name, number[]> = {
    sale: [],
    'list of sales': [],
    'list of products': [],
    dashboard: [],
  };
  const end = performance.now() + duration;
  const work = async (_: unknown, person: number) => {
    const readsDashboards = person % 3 === 0;
    if (readsDashboards && !withDashboards) return;
    await pause((person * PAUSE_MS) / PEOPLE);
    for (let turn = person; performance.now() < end; turn += 1) {
      const name = readsDashboards ? 'dashboard' : (SHORT[turn % SHORT.length] as Name);
      const start = performance.now();
      await requests[name]();
      times[name].push(performance.now() - start);
      await pause(PAUSE_MS);
    }
  };
  await Promise.all(Array.from({ length: PEOPLE }, work));
  return times;
}
