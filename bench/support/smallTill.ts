import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { report } from './measure.ts';
import { openShop, openTerminal, post, send } from './server.ts';

export type Till = Awaited<ReturnType<typeof openTill>>;

/** Of a shop that is new each time: the database may be kept. */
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

/** What the till asks for while it sells, and the lists and the dashboard that users of its shop open. */
export const questionsOf = ({ location_id, sale }: Till) => ({
  till: [
    () => send('GET', `/api/products/dropdown/all?location_id=${location_id}`),
    () => post('/api/pos-cash/sales', sale),
  ],
  lists: [() => send('GET', '/api/clients?limit=50'), () => send('GET', '/api/pos-sales?limit=20')],
  dashboard: [() => send('GET', '/api/dashboard/admin/stats')],
});

/** How long each answer took, in milliseconds. Before the next question the person rests, in milliseconds too. */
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

/** Of all that the shop asks for, in milliseconds. */
export async function longestWait(shop: Till, isOver: () => boolean): Promise<number> {
  const { till, lists } = questionsOf(shop);
  return Math.max(...(await timesOf([...till, ...lists], isOver)));
}

/** Tells whether so many milliseconds have passed. */
export function after(time: number) {
  const end = performance.now() + time;
  return () => performance.now() > end;
}

const MOST_TIMES = 10;
/** In milliseconds. Nobody minds a shorter wait. */
const MOST = 500;

/** Compares the longest wait beside somebody else with that of a quiet hour. */
export function reportWaits(beside: string, busy: number, quiet: number, unnoticed = MOST) {
  const most = Math.max(unnoticed, quiet * MOST_TIMES);
  report(
    `${beside}, a till waits ${busy.toFixed(0)} ms at most (allowed ${most.toFixed(0)}), and ${quiet.toFixed(0)} ms in a quiet hour`,
    busy <= most,
  );
}
