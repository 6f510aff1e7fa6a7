import { performance } from 'node:perf_hooks';
import { Worker } from 'node:worker_threads';
import { report } from './measure.ts';
import { headers, post, server } from './server.ts';

const READERS = 4;
const ROUNDS = 5;
const SALES = 200;
const MAX_RATIO = 2;

const place = { location_id: 1, terminal_id: 1, payment_method_id: 1 };
const products = [1, 2, 3, 4, 5];
const saleItems = products.map(product_id => ({ product_id, quantity: 1, unit_price: 1000 }));

/** Compares the time of a sale in the large shop with and without simultaneous long-running reads. */
export async function compareSaleTimes(reading: string, lists: readonly string[]) {
  for (const product_id of products) {
    const arrival = { movement_type: 'IN', reference_type: 'ADJUSTMENT', quantity: 1_000_000 };
    await post('/api/stockMovements', { ...arrival, ...place, product_id });
  }
  await timesOfSales();
  const [quiet, busy]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round += 1) {
    quiet.push(...(await timesOfSales()));
    const others = Array.from({ length: READERS }, (_, first) => startReading(lists, first * 3));
    busy.push(...(await timesOfSales()));
    await Promise.all(others.map(other => other.terminate()));
  }
  const [floor, spent] = [percentile99(quiet), percentile99(busy)];
  report(
    `A sale while ${READERS} others ${reading}: ${(spent / floor).toFixed(2)} times that of a quiet ` +
      `shop at the 99th percentile (at most ${MAX_RATIO}), ${spent.toFixed(1)} ms against ${floor.toFixed(1)} ms`,
    spent <= floor * MAX_RATIO,
  );
}

/** Starts a worker that reads lists as the user signed in now, until it is terminated. */
export function startReading(lists: readonly string[], first = 0) {
  const workerData = { address: server.address, headers, lists, first };
  return new Worker(new URL('./readListsWorker.ts', import.meta.url), { workerData });
}

async function timesOfSales(): Promise<number[]> {
  const times: number[] = [];
  for (let sale = 0; sale < SALES; sale += 1) {
    const start = performance.now();
    await post('/api/pos-cash/sales', { ...place, total_amount: 5000, saleItems });
    times.push(performance.now() - start);
  }
  return times;
}

function percentile99(times: number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)] as number;
}
