/*
 * Asks a running server for the addresses that the screens load and compares the slowest answer of
 * each group with a limit. For each database, `reportSlowest` goes through a group one address
 * after another, so that the requests do not compete, and `timeOf` asks for each several times and
 * keeps the fastest round. A group therefore passes only if its slowest address, at its best,
 * stays within the limit.
 */
import { performance } from 'node:perf_hooks';
import { onBothDatabases } from './support/bothDatabases.ts';
import { report } from './support/measure.ts';
import { headers, server } from './support/server.ts';

// Response times of the lists, details and sums that the screens of a shop with a million sales load, in milliseconds.

const MAX_SCREEN_MS = { SQLite: 150, MariaDB: 500 };
/**
 * Looked up by the name of the database being measured: an answer after 300 ms is too slow with
 * SQLite and passes with MariaDB.
 */
const MAX_CATALOG_MS = { SQLite: 250, MariaDB: 500 };
/**
 * One limit for both databases, since these sums go over far more rows than a screen usually
 * needs.
 */
const MAX_BREAKDOWN_MS = 1500;
const ROUNDS = 7;

/** Requests of the screens: first and last pages, filters, searches, details and sums. */
const SCREEN_PATHS = [
  '/api/pos-sales?limit=20',
  '/api/pos-sales?page=50000&limit=20',
  '/api/pos-sales?search=-0042&limit=20',
  '/api/pos-sales?search=nothing&limit=20',
  '/api/pos-sales?status=PENDING&payment_status=PENDING&limit=20',
  '/api/pos-sales?from_date=2026-01-01&to_date=2026-12-31&limit=20',
  '/api/pos-sales?from_date=2026-01-01&to_date=2026-12-31&page=24000&limit=20',
  '/api/pos-sales/999999',
  '/api/stockMovements?sortBy=movement_id&limit=50',
  '/api/stockMovements?sortBy=movement_id&page=49400&limit=50',
  '/api/stockMovements?limit=500',
  '/api/activities?limit=20',
  '/api/activities?page=25000&limit=20',
  '/api/activities?search=nothing&limit=20',
  '/api/activities/filters/actions',
  '/api/products?sortBy=product_id&limit=50',
  '/api/products?sortBy=product_id&page=400&limit=50',
  '/api/products?search=nevado&limit=50',
  '/api/clients?sortBy=client_id&search=499&limit=50',
  '/api/reserved-quantities/available',
  '/api/pos-cash/sessions/open?terminal_id=1',
  '/api/pos-cash/sessions/2917',
  '/api/pos-cash/sessions/1000',
  '/api/pos-cash/operational-cycles/open?terminal_id=1',
  '/api/pos-cash/fund-balances?operational_cycle_id=97&terminal_id=1',
  '/api/pos-cash/fund-movements?operational_cycle_id=97&manual=true&limit=8',
  '/api/pos-cash/fund-movements?limit=50',
  '/api/pos-cash/dashboard/payment-methods?date=2026-12-01',
  '/api/pos-cash/dashboard/payment-methods?session_id=1000',
];
/** The expiry dates of 12,000 products, which appear in the list of products after it is shown. */
const CATALOG_PATHS = ['/api/stockMovements/expiring/by-product?days=36500'];
const BREAKDOWN_PATHS = [
  '/api/pos-cash/dashboard/payment-methods',
  '/api/pos-cash/dashboard/payment-methods?terminal_id=1',
  '/api/pos-cash/fund-balances',
];

// The server's address and headers are read anew at each request, so the same code serves
// whichever database is being measured.
await onBothDatabases(async name => {
  await reportSlowest(`${name}: a list, a detail or a sum of a screen`, SCREEN_PATHS, MAX_SCREEN_MS[name]);
  await reportSlowest(`${name}: the list of all expiry dates`, CATALOG_PATHS, MAX_CATALOG_MS[name]);
  await reportSlowest(`${name}: a breakdown of two years`, BREAKDOWN_PATHS, MAX_BREAKDOWN_MS);
});

/**
 * Prints the five slowest addresses, to show where the time goes, but only the first of them
 * decides.
 */
async function reportSlowest(what: string, paths: readonly string[], most: number) {
  const times: { path: string; time: number }[] = [];
  for (const path of paths) times.push({ path, time: await timeOf(server.address + path) });
  times.sort((a, b) => b.time - a.time);
  for (const { path, time } of times.slice(0, 5)) console.log(`  ${time.toFixed(0).padStart(5)} ms  ${path}`);
  // An empty group counts as infinitely slow, so it fails instead of passing unmeasured.
  const slowest = times[0]?.time ?? Number.POSITIVE_INFINITY;
  report(`${what} takes ${slowest.toFixed(0)} ms at most (allowed ${most})`, slowest <= most);
}

/**
 * The time runs until the whole body has arrived, not just the headers, so large answers cost what
 * they cost a screen. An answer with an error status throws and ends the benchmark, as a quick
 * refusal would otherwise pass for a fast list.
 */
async function timeOf(address: string): Promise<number> {
  const times = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    const response = await fetch(address, { headers });
    await response.arrayBuffer();
    if (!response.ok) throw new Error(`${address} answered ${response.status}`);
    times.push(performance.now() - start);
  }
  // The fastest round is the one least disturbed by other processes.
  return Math.min(...times);
}
