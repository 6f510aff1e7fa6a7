import { Worker } from 'node:worker_threads';
import { headers, openShop, post, server } from './server.ts';

/** Each character of the search term costs a scan of all notes. */
const NOTES = 200;
const LONG = 'a'.repeat(50_000);
const SEARCH = `${'a'.repeat(99)}b`;
const SUPPLIERS = 60;
/** Simultaneous repetitions of each request, and their time limit in milliseconds. */
const REPEATS = 8;
const REQUEST_TIMEOUT_MS = 10_000;

type Load = 'searches' | 'everything';

/**
 * Registers a hostile company that searches long notes, or also loads its dashboard and deletes suppliers, all at once.
 * Returns a function that starts the load in a worker, which runs until it is terminated.
 */
export async function openHostileCompany(email: string): Promise<(load: Load) => Worker> {
  await openShop({ email, password: 'secret-1' });
  const { product_id } = await post('/api/products', { name: 'Rice', selling_price: 1000 });
  const quotation = { items: [{ product_id, quantity: 1 }], notes: LONG };
  await repeat(NOTES, () => post('/api/quotations', quotation));
  const suppliers = await repeat(SUPPLIERS, () => post('/api/suppliers', { name: 'Farm' }));

  const search = { method: 'GET', path: `/api/quotations?search=${SEARCH}` };
  const requests = {
    searches: suppliers.map(() => [search]),
    everything: suppliers.map(({ supplier_id }) => [
      search,
      { method: 'GET', path: '/api/dashboard/admin/stats' },
      { method: 'DELETE', path: `/api/suppliers/${supplier_id}` },
    ]),
  };
  const { authorization } = headers;
  const settings = { address: server.address, authorization, times: REPEATS, timeout: REQUEST_TIMEOUT_MS };
  return load => {
    const workerData = { ...settings, requests: requests[load] };
    return new Worker(new URL('./sendAtOnceWorker.ts', import.meta.url), { workerData });
  };
}

/** Runs in batches, because the server limits a company's waiting requests. */
async function repeat<Result>(count: number, work: () => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  while (results.length < count) results.push(...(await Promise.all(Array.from({ length: 20 }, work))));
  return results;
}
