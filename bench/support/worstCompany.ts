import { Worker } from 'node:worker_threads';
import { headers, openShop, post, server } from './server.ts';

/** Each letter of the search costs a walk through all of the notes. */
const NOTES = 200;
const LONG = 'a'.repeat(50_000);
const SEARCH = `${'a'.repeat(99)}b`;
const SUPPLIERS = 60;
/** How often it sends each request at once, and how long it waits for an answer, in milliseconds. */
const TIMES = 8;
const PATIENCE = 10_000;

/**
 * Opens a company that searches through long notes, asks for its dashboard and deletes suppliers, all at once. It begins
 * when the returned function is called, and goes on until its thread is ended.
 */
export async function openWorstCompany(email: string): Promise<() => Worker> {
  await openShop({ email, password: 'secret-1' });
  const { product_id } = await post('/api/products', { name: 'Rice', selling_price: 1000 });
  const quotation = { items: [{ product_id, quantity: 1 }], notes: LONG };
  await repeat(NOTES, () => post('/api/quotations', quotation));
  const suppliers = await repeat(SUPPLIERS, () => post('/api/suppliers', { name: 'Farm' }));

  const readings = [`/api/quotations?search=${SEARCH}`, '/api/dashboard/admin/stats'];
  const requests = suppliers.map(({ supplier_id }) => [
    ...readings.map(path => ({ method: 'GET', path })),
    { method: 'DELETE', path: `/api/suppliers/${supplier_id}` },
  ]);
  const { authorization } = headers;
  const workerData = { address: server.address, authorization, requests, times: TIMES, patience: PATIENCE };
  return () => new Worker(new URL('./askAtOnce.ts', import.meta.url), { workerData });
}

/** Some at a time, as many as a company may have waiting. */
async function repeat<Result>(count: number, work: () => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  while (results.length < count) results.push(...(await Promise.all(Array.from({ length: 20 }, work))));
  return results;
}
