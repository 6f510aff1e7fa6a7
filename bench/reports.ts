// Must be the first import: `server.ts` starts the server on this database.
import './support/largeDatabase.ts';
import { performance } from 'node:perf_hooks';
import { DatabaseSync } from 'node:sqlite';
import { compareSaleTimes } from './support/compareSaleTimes.ts';
import { medianBy, report } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';
import { send, server, signIn } from './support/server.ts';

// Response times of a large shop's reports, compared with plain SQL sums of the same sales on one thread.

const DASHBOARD = '/api/dashboard/admin/stats';
const year = `${DASHBOARD}?type=range&startDate=2025-10-01&endDate=2026-09-30`;
/**
 * Half-open ranges for the `>= ?` and `< ?` of the queries: the second date is excluded. The year
 * thus ends at 2026-10-01 here, while the address of the dashboard names 2026-09-30 as its last
 * day.
 */
const [aMonth, aYear] = [
  ['2026-11-01', '2026-12-01'],
  ['2025-10-01', '2026-10-01'],
] as const;

/**
 * `sums` is the range that the SQL baseline adds up and `most` the highest allowed ratio to it.
 * The day is compared with the sums of a whole month, so its limit of 0.5 means half the time of
 * those.
 */
const cases = [
  { name: 'The dashboard of a day', path: `${DASHBOARD}?type=day&date=2026-11-20`, sums: aMonth, most: 0.5 },
  {
    name: 'The dashboard of a month',
    path: `${DASHBOARD}?type=month&month=2026-11`,
    sums: aMonth,
    most: 2.5,
  },
  {
    name: 'A page of the selling report',
    path: '/api/reports/selling-report?company_id=1&page=1000',
    sums: aMonth,
    most: 1.3,
  },
  { name: 'The dashboard of a year', path: year, sums: aYear, most: 3 },
];

const SALES = 'FROM pos_sales JOIN pos_sale_items USING (sale_id) WHERE sale_date >= ? AND sale_date < ?';
const PAYMENTS =
  'FROM pos_sale_payments JOIN pos_sales USING (sale_id) WHERE received_at >= ? AND received_at < ?';
const queries = [
  `SELECT product_id, SUM(quantity), SUM(line_total - quantity * cost_price) ${SALES} GROUP BY product_id`,
  `SELECT pos_sale_payments.payment_method_id, SUM(amount) ${PAYMENTS} GROUP BY 1`,
];

async function measureMs(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const database = new DatabaseSync(databaseFile, { timeout: 5000 });

async function measure({ name, path, sums, most }: (typeof cases)[number]) {
  const rounds = [];
  for (let round = 0; round < 5; round += 1) {
    // Both queries run one after the other on this thread, and their preparation is part of the
    // measured time.
    const floor = await measureMs(() => queries.map(query => database.prepare(query).all(...sums)));
    const spent = await measureMs(() => send('GET', path));
    rounds.push({ floor, spent, ratio: spent / floor });
  }
  // Picks the whole round whose ratio is the median, so the printed times are the ones that gave
  // the printed ratio. Separate medians of `floor` and `spent` could come from different rounds.
  const { floor, spent, ratio } = medianBy(rounds, round => round.ratio);
  const times = `${spent.toFixed(0)} ms against ${floor.toFixed(0)} ms`;
  report(`${name}: ${ratio.toFixed(2)} times sums by hand (at most ${most}), ${times}`, ratio <= most);
}

await signIn();
for (const each of cases) await measure(each);

// Moves the sale with the lowest id of each register session back by three years, for example from
// 2026-03-05 to 2023-03-05. This has to follow the loop above, because it changes the sales that
// those cases read.
database.exec(`UPDATE pos_sales SET sale_date = datetime(sale_date, '-3 years')
  WHERE sale_id IN (SELECT MIN(sale_id) FROM pos_sales GROUP BY register_session_id)`);
const name = 'The same where every register session holds a sale of another date';
await measure({ name, path: year, sums: aYear, most: 3 });
database.close();
await compareSaleTimes('ask for the year again and again', [year]);
await server.kill();
