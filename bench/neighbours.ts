import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { onBothDatabases } from './support/bothDatabases.ts';
import { startReading } from './support/busyTill.ts';
import { report } from './support/measure.ts';
import { openShop, openTerminal, post, send, signIn } from './support/server.ts';

/** Whether a small shop notices what the large one on the same server has open and has stored. */
const MOST_TIMES = 10;
/** In milliseconds, as all times here. Nobody minds a shorter wait. */
const MOST = 500;
const TIME = 5000;

/** The time of 300,000 sales. */
const DASHBOARD = '/api/dashboard/admin/stats?type=range&startDate=2026-05-01&endDate=2026-12-05';
const LONG_RECORDS = ['/api/quotations?search=nothing', '/api/quotations?limit=100'];

await onBothDatabases(async name => {
  const till = await openTill();
  await longestWait(till);
  const quiet = await longestWait(till);

  await signIn();
  const dashboards = Array.from({ length: 10 }, () => startReading([DASHBOARD]));
  const lists = Array.from({ length: 4 }, () => startReading(LONG_RECORDS));
  await signIn(till.owner);
  // Until all of them are at it.
  await pause(3000);
  const busy = await longestWait(till);
  await Promise.all([...dashboards, ...lists].map(reader => reader.terminate()));

  const most = Math.max(MOST, quiet * MOST_TIMES);
  report(
    `${name}: beside ten dashboards and the long records of another company, a till waits ${busy.toFixed(0)} ms ` +
      `at most (allowed ${most.toFixed(0)}), and ${quiet.toFixed(0)} ms in a quiet hour`,
    busy <= most,
  );
});

type Till = Awaited<ReturnType<typeof openTill>>;

/** Of a shop that is new each time: the database may be kept. */
async function openTill() {
  const owner = { email: `${Date.now()}@shop.co`, password: 'secret-1' };
  const shop = await openShop(owner);
  const { terminal_id } = await openTerminal(shop);
  const { product_id } = await post('/api/products', { name: 'Rice', selling_price: 1000 });
  const arrival = { movement_type: 'IN', reference_type: 'OPENING_STOCK', quantity: 1_000_000 };
  await post('/api/stockMovements', { ...arrival, ...shop, product_id });
  const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
  return { owner, ...shop, sale: { ...shop, terminal_id, total_amount: 1000, saleItems } };
}

/** Of all that the till asks for while it sells. */
async function longestWait({ location_id, sale }: Till): Promise<number> {
  const questions = [
    () => send('GET', `/api/products/dropdown/all?location_id=${location_id}`),
    () => send('GET', '/api/clients?limit=50'),
    () => post('/api/pos-cash/sales', sale),
    () => send('GET', '/api/pos-sales?limit=20'),
  ];
  let longest = 0;
  const end = performance.now() + TIME;
  for (let turn = 0; performance.now() < end; turn += 1) {
    const start = performance.now();
    await questions[turn % questions.length]?.();
    longest = Math.max(longest, performance.now() - start);
  }
  return longest;
}
