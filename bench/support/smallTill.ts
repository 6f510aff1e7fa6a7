import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { report } from './measure.ts';
import { openShop, openTerminal, post, send } from './server.ts';

export type Till = Awaited<ReturnType<typeof openTill>>;

/** Opens a till in a new shop, because the database may already contain earlier ones. */
export async function openTill() {
  const owner = { email: `${Date.now()}@shop.co`, password: 'secret-1' };
  const shop = await openShop(owner);
  const { terminal_id } = await openTerminal(shop);
  const { product_id } = await post('/api/products', { name: 'Rice', selling_price: 1000 });
  const arrival = { movement_type: 'IN', reference_type: 'OPENING_STOCK', quantity: 1_000_000 };
  await post('/api/stockMovements', { ...arrival, ...shop, product_id });
  const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
  return { owner, ...shop, sale: { ...shop, terminal_id, total_amount: 1000, saleItems } };
}

/** Requests of the till while it sells, and requests of users who open lists and the dashboard. */
export const tillRequestsOf = ({ location_id, sale }: Till) => ({
  till: [
    () => send('GET', `/api/products/dropdown/all?location_id=${location_id}`),
    () => post('/api/pos-cash/sales', sale),
  ],
  lists: [() => send('GET', '/api/clients?limit=50'), () => send('GET', '/api/pos-sales?limit=20')],
  dashboard: [() => send('GET', '/api/dashboard/admin/stats')],
});

/** Response times in milliseconds. `rest` is the pause between requests, in milliseconds. */
export async function timesOf(questions: (() => Promise<unknown>)[], isOver: () => boolean, rest = 0) {
  const times: number[] = [];
  for (let turn = 0; !isOver(); turn += 1) {
    const start = performance.now();
    await questions[turn % questions.length]?.();
    times.push(performance.now() - start);
    if (rest) await pause(rest);
  }
  return times;
}

/** Longest response time of the till and the lists, in milliseconds. */
export async function longestWait(shop: Till, isOver: () => boolean): Promise<number> {
  const { till, lists } = tillRequestsOf(shop);
  return Math.max(...(await timesOf([...till, ...lists], isOver)));
}

/** Returns a function that is true after so many milliseconds. */
export function stopAfter(time: number) {
  const end = performance.now() + time;
  return () => performance.now() > end;
}

const MAX_RATIO = 10;
/** Shorter waits always pass. */
const UNNOTICED_WAIT_MS = 500;

/** Compares the longest wait under load with the one without load. */
export function reportWaits(beside: string, busy: number, quiet: number, unnoticed = UNNOTICED_WAIT_MS) {
  const most = Math.max(unnoticed, quiet * MAX_RATIO);
  report(
    `${beside}, a till waits ${busy.toFixed(0)} ms at most (allowed ${most.toFixed(0)}), and ${quiet.toFixed(0)} ms in a quiet hour`,
    busy <= most,
  );
}
