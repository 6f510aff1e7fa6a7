// Must be the first import: `server.ts` starts the server on this database.
import './support/largeDatabase.ts';
import { performance } from 'node:perf_hooks';
import { compareSaleTimes } from './support/compareSaleTimes.ts';
import { headers, server, signIn } from './support/server.ts';

/**
 * Deep pages and searches over long tables. With pages counted from 1, page 49000 of 20 rows lies
 * behind 979,980 others.
 */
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
// Prints the time of each list by itself, one after another and without a limit, before they serve
// as load for the sales below. Reading the body to its end makes the transfer part of the time.
for (const path of LISTS) {
  const start = performance.now();
  await fetch(server.address + path, { headers }).then(reply => reply.arrayBuffer());
  console.log(`  ${path}: ${(performance.now() - start).toFixed(0)} ms`);
}
await compareSaleTimes('turn through the slowest lists', LISTS);
await server.kill();
