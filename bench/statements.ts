/*
 * Counts the statements that MariaDB receives for a new sale of five lines and for a change of
 * that same sale. The counter covers the whole database server, so the steps run strictly one
 * after another, on a database started just for this. Without the mysql program nothing is
 * measured and only the server is stopped.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
// Must be the first import: `server.ts` starts the server on this database.
import './support/newDatabase.ts';
import { findProgram } from '../tests/support/programs.ts';
import { startEmptyMysql } from './support/emptyMysql.ts';
import { report } from './support/measure.ts';
import { openShop, openTerminal, post, restartServerWith, send, server } from './support/server.ts';

// Number of statements for changing a saved sale, compared with a new sale. Each one is a round trip to the database.

const MAX_RATIO = 1.2;

if (findProgram('mysql')) {
  const directory = mkdtempSync(join(tmpdir(), 'vantiro-statements-'));
  const { connection, settings, stop } = await startEmptyMysql(directory, 'statements');
  // Moves the server from the SQLite file it started with to MariaDB. Shop, terminal and products
  // have to be created after this, in the new database.
  await restartServerWith(settings);
  const shop = await openShop();
  const { location_id, payment_method_id } = shop;
  const { terminal_id } = await openTerminal(shop);
  await post('/api/pos-cash/operational-cycles/open', { terminal_id });
  const place = { location_id, terminal_id, payment_method_id };
  const lines: object[] = [];
  for (const name of ['Rice', 'Milk', 'Eggs', 'Bread', 'Salt']) {
    const { product_id } = await post('/api/products', { name, cost_price: 600, selling_price: 1000 });
    const arrival = { movement_type: 'IN', reference_type: 'OPENING_STOCK', quantity: 1000 };
    await post('/api/stockMovements', { ...arrival, product_id, location_id });
    lines.push({ product_id, quantity: 1, unit_price: 1000 });
  }
  const count = async () => {
    // Questions counts the statements sent by clients on all connections, so only the difference
    // between two readings tells something.
    const [rows] = await connection.query("SHOW GLOBAL STATUS LIKE 'Questions'");
    return Number((rows as { Value: string }[])[0]?.Value);
  };
  /** Excludes the counting statement itself. */
  const countIn = async (work: () => Promise<unknown>) => {
    const before = await count();
    await work();
    // If the first reading is 100 and the work sends 30 statements, the second reading is itself
    // number 131: 131 - 100 - 1 = 30.
    return (await count()) - before - 1;
  };
  const sell = async () => (await post('/api/pos-cash/sales', { ...place, saleItems: lines })).sale.sale_id;
  // Sends the complete list of lines again, with the first one moved to the end and its quantity
  // raised from 1 to 2. The other four keep their values.
  const change = (saleId: number) =>
    send('PUT', `/api/pos-sales/${saleId}`, {
      saleItems: [...lines.slice(1), { ...lines[0], quantity: 2 }],
      payment_method_id,
    });

  // Warm-up: some statements only run once per server.
  await change(await sell());
  // Handed out of the callback, because countIn returns only the number of statements.
  let saleId = 0;
  const sold = await countIn(async () => {
    saleId = await sell();
  });
  const changed = await countIn(() => change(saleId));
  report(
    `One more article on a saved sale of five: ${changed} statements against ${sold} for the new sale ` +
      `(at most ${MAX_RATIO} times as many)`,
    changed <= sold * MAX_RATIO,
  );
  // The server goes first, while its database still runs, and the directory last, when nothing
  // uses its files any more.
  await server.kill();
  await stop();
  rmSync(directory, { recursive: true, force: true });
} else {
  console.log('  MariaDB is not installed and was skipped');
  await server.kill();
}
