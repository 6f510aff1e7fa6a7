// First: the server starts on this database when its module is loaded.
import './support/largeDatabase.ts';
import { performance } from 'node:perf_hooks';
import { Worker } from 'node:worker_threads';
import { report } from './support/measure.ts';
import { headers, post, server, signIn } from './support/server.ts';

/** Whether a till of a large shop waits while others read for long. */
const OTHERS = 4;
/**
 * Both sides collect 5 × 200 = 1000 times. `slowest` then takes index 990 of the sorted times, so
 * the nine longest are left out and a single hiccup does not decide the result.
 */
const ROUNDS = 5;
const SALES = 200;
const MOST_TIMES = 2;

const LISTS = [
  '/api/pos-sales?page=49000&limit=20',
  '/api/pos-sales?search=-0042',
  '/api/stockMovements?page=40000&limit=50',
  '/api/stockMovements/expiring?days=365',
  '/api/activities?search=POS-2025',
  '/api/products?search=nevado&limit=100',
  '/api/reserved-quantities',
  '/api/pos-cash/fund-balances',
  '/api/pos-cash/fund-balances?operational_cycle_id=100',
  '/api/pos-cash/dashboard/payment-methods',
];

await signIn();
const place = { location_id: 1, terminal_id: 1, payment_method_id: 1 };
const products = [1, 2, 3, 4, 5];
// The warm-up and both halves of five rounds make 11 × 200 = 2200 sales, each taking one piece of
// every product, so a million pieces cannot run out on the way.
for (const product_id of products) {
  const arrival = { movement_type: 'IN', reference_type: 'ADJUSTMENT', quantity: 1_000_000 };
  await post('/api/stockMovements', { ...arrival, ...place, product_id });
}
/**
 * Five items at 1000 make the `total_amount` of 5000 in `sell`. Whoever changes `products` has to
 * change that sum too.
 */
const saleItems = products.map(product_id => ({ product_id, quantity: 1, unit_price: 1000 }));
const sell = () => post('/api/pos-cash/sales', { ...place, total_amount: 5000, saleItems });

for (const path of LISTS) {
  const start = performance.now();
  await fetch(server.address + path, { headers }).then(reply => reply.arrayBuffer());
  console.log(`  ${path}: ${(performance.now() - start).toFixed(0)} ms`);
}

// These times are thrown away, so that the first, slower requests do not count as those of a quiet
// shop.
await timesOfSales();
const [quiet, busy]: [number[], number[]] = [[], []];
// Quiet and busy sales take turns, so that a table growing with each sale, or a machine that slows
// down, affects both alike.
for (let round = 0; round < ROUNDS; round += 1) {
  quiet.push(...(await timesOfSales()));
  const others = Array.from({ length: OTHERS }, (_, first) => startReading(first * 3));
  busy.push(...(await timesOfSales()));
  // The next round begins quietly only once these workers have ended, hence the wait.
  await Promise.all(others.map(other => other.terminate()));
}
await server.kill();

const [floor, spent] = [slowest(quiet), slowest(busy)];
report(
  `A sale while ${OTHERS} others turn through the slowest lists: ${(spent / floor).toFixed(2)} times that of a quiet ` +
    `shop at the 99th percentile (at most ${MOST_TIMES}), ${spent.toFixed(1)} ms against ${floor.toFixed(1)} ms`,
  spent <= floor * MOST_TIMES,
);

function startReading(first: number) {
  const workerData = { address: server.address, headers, lists: LISTS, first };
  return new Worker(new URL('./support/readLists.ts', import.meta.url), { workerData });
}

async function timesOfSales(): Promise<number[]> {
  const times: number[] = [];
  for (let sale = 0; sale < SALES; sale += 1) {
    const start = performance.now();
    await sell();
    times.push(performance.now() - start);
  }
  return times;
}

function slowest(times: number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)] as number;
}
