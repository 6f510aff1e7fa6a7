/*
 * Measures how long the server takes to start with an empty shop and again after a million sales
 * have been written straight into its database. Each measurement kills its server, so none is
 * running during the insert. Only the start with the sales has a limit; the ratio to the empty
 * shop is just printed.
 */
import { performance } from 'node:perf_hooks';
import { DatabaseSync } from 'node:sqlite';
import { freePort } from '../tests/support/freePort.ts';
import { startServer } from '../tests/support/serverProcess.ts';
import { report } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';

// Start time of the server with a million sales.

const SALES = 1_000_000;
const MAX_START_MS = 2000;

const environment = { DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile, PORT: String(await freePort()) };
const timeToStart = async () => {
  const start = performance.now();
  const server = await startServer(environment);
  const spent = performance.now() - start;
  await server.kill();
  return spent;
};

// Dropped, so that work done once on a new database doesn't count as the start time of an empty
// shop.
await timeToStart();
const empty = await timeToStart();
const database = new DatabaseSync(databaseFile);
// The items are selected from the whole table without a condition, which gives one item per sale
// because no sales existed before.
database.exec(`
  WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${SALES})
  INSERT INTO pos_sales (company_id, location_id, invoice_number, cashier_id, sale_date, total_amount)
  SELECT 1, 1, 'POS-' || number, 1, '2026-01-01 10:00:00', 5000 FROM numbers;
  INSERT INTO pos_sale_items (sale_id, product_id, quantity, unit_price, line_total)
  SELECT sale_id, 1, 1, 5000, 5000 FROM pos_sales`);
database.close();
const full = await timeToStart();
report(
  `Starting with ${SALES.toLocaleString('en')} sales: ${full.toFixed(0)} ms (at most ${MAX_START_MS}), ` +
    `${(full / empty).toFixed(2)} times that of an empty shop`,
  full <= MAX_START_MS,
);
