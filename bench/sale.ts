/*
 * Times a cash sale over HTTP, the same sale with what the counter reads after it, and a baseline
 * of plain SQL statements on a second connection to the same database file. The shop, its products
 * and its terminals are set up through the server first, because the prepared statements and the
 * measured requests use their ids. The measurement then runs with 10,000 and again with a million
 * earlier sales. Server and driver are closed before the reports, which need only the collected
 * numbers.
 */
import { randomUUID } from 'node:crypto';
import { DatabaseSync, type SQLInputValue } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import { medianBy, report, timeOf } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';
import { headers, openShop, openTerminal, post, send, server } from './support/server.ts';

// Cost of a cash sale, compared with its plain SQL statements, and its growth with the number of stored sales.

const FEW = 10_000;
const MANY = 1_000_000;
const MAX_RATIO_TO_STATEMENTS = 3;
const MAX_RATIO_AT_COUNTER = 3;
const MAX_GROWTH = 2;
/**
 * In milliseconds, whereas the measured times are in microseconds. The last report therefore
 * multiplies this limit by 1000.
 */
const MAX_COUNT_MS = 100;

const shop = await openShop();
const { location_id, payment_method_id } = shop;
const { terminal_id, session_id } = await openTerminal(shop);
const products: number[] = [];
for (const name of ['Rice', 'Milk', 'Eggs', 'Bread', 'Salt']) {
  const { product_id } = await post('/api/products', { name, cost_price: 600, selling_price: 1000 });
  // Far more stock than the run sells, so that no sale fails for lack of it and the `quantity >=
  // 1` of the baseline holds throughout.
  const arrival = { movement_type: 'IN', reference_type: 'OPENING_STOCK', quantity: 10_000_000 };
  await post('/api/stockMovements', { ...arrival, product_id, location_id });
  products.push(product_id);
}
/**
 * Five lines of 1 × 1000 make the total of 5000. The SQL baseline repeats these amounts and the
 * cost price of 600 as literals, so a change here has to be made there too.
 */
const sale = {
  ...{ location_id, terminal_id, payment_method_id, total_amount: 5000 },
  saleItems: products.map(product_id => ({ product_id, quantity: 1, unit_price: 1000 })),
};

/**
 * The session summary is read from this terminal. The measured sales go to the other two, so this
 * session keeps its hundred sales and its summary can be compared between the two sizes.
 */
const other = await openTerminal(shop);
for (let sales = 0; sales < 100; sales += 1) {
  await post('/api/pos-cash/sales', { ...sale, terminal_id: other.terminal_id });
}

// Terminal with an open cash cycle, as the client uses it.
const till = await openTerminal(shop);
await post('/api/pos-cash/operational-cycles/open', { terminal_id: till.terminal_id });
/**
 * Sent as `since` by the next sellAtCounter, which then replaces it with the mark of the reply.
 * Because of this shared value the calls have to run one after another, as they do in timesOf.
 */
let { mark } = await send('GET', `/api/products/dropdown/changes?location_id=${location_id}`);

/** Requests of the client for one sale: the sale itself, then the changed stock and the receipt. */
async function sellAtCounter() {
  // The request_id is new for each call, so that no two sales of the run share one.
  const form = { ...sale, terminal_id: till.terminal_id, request_id: randomUUID() };
  const { sale: stored } = await post('/api/pos-cash/sales', form);
  // Both reads start together, but only after the sale, because the receipt needs the id of the
  // stored sale.
  const [shelf] = await Promise.all([
    send('GET', `/api/products/dropdown/changes?location_id=${location_id}&since=${mark}`),
    send('GET', `/api/pos-sales/${stored.sale_id}`),
  ]);
  mark = shelf.mark;
}

// Baseline: the statements that a sale needs at least, prepared once on the database driver.
const driver = new DatabaseSync(databaseFile, { timeout: 5000 });
// With FULL, SQLite syncs to disk at each commit even in WAL mode, so the baseline also pays for a
// durable sale.
driver.exec('PRAGMA synchronous = FULL');
/**
 * Repeats a piece of SQL once per product: five products turn `?` into `?, ?, ?, ?, ?`. The list
 * of products must be complete before the statements below are prepared, since their number of
 * placeholders is fixed then.
 */
const repeat = (text: string) => products.map(() => text).join(', ');
/**
 * Wraps a statement as a function of its values. `all` runs it to the end, also an INSERT with
 * RETURNING, and the result is the first row, or undefined if there is none.
 */
const prepare = (sql: string) => {
  const statement = driver.prepare(sql);
  return (...values: SQLInputValue[]) => statement.all(...values)[0];
};
/**
 * Columns that the baseline reads from its rows. The casts to this type aren't checked at run
 * time, so the names must match the selected columns.
 */
type Ids = { [Name in 'session_method_id' | 'register_id' | 'last_number' | 'sale_id' | 'last']: number };

/**
 * Company and user are the literal 1 in several of these statements, which holds as long as the
 * shop is the first one in the database.
 */
const statements = {
  user: prepare(`SELECT users.company_id, companies.is_active FROM users
    JOIN companies ON companies.company_id = users.company_id WHERE users.user_id = ?`),
  terminal: prepare(`SELECT terminal_id FROM pos_terminals JOIN locations USING (location_id)
    WHERE terminal_id = ? AND company_id = ?`),
  session: prepare(`SELECT session_id FROM pos_register_sessions
    WHERE terminal_id = ? AND company_id = ? AND status = 'OPEN'`),
  location: prepare('SELECT * FROM locations WHERE location_id = ? AND company_id = ?'),
  cashier: prepare('SELECT * FROM users WHERE user_id = ? AND company_id = ?'),
  products: prepare(`SELECT product_id, name, cost_price, item_type FROM products
    WHERE company_id = ? AND product_id IN (${repeat('?')})`),
  stock: prepare(`SELECT * FROM inventory WHERE location_id = ? AND product_id IN (${repeat('?')})`),
  method: prepare(
    'SELECT payment_method_id FROM payment_methods WHERE company_id = ? AND payment_method_id = ?',
  ),
  register: prepare(`SELECT session_method_id, register_id FROM pos_register_session_methods
    WHERE session_id = ? AND payment_method_id = ?`),
  receive: prepare(`UPDATE pos_register_session_methods
    SET expected_amount = ROUND(expected_amount + ?, 2), updated_at = ? WHERE session_method_id = ?`),
  count: prepare('UPDATE document_numbers SET last_number = last_number + 1 WHERE series = ?'),
  number: prepare('SELECT last_number FROM document_numbers WHERE series = ?'),
  sale: prepare(`INSERT INTO pos_sales (company_id, location_id, terminal_id, invoice_number, cashier_id, sale_date,
      subtotal, total_amount, payment_method_id, payment_status, status)
    VALUES (1, ?, ?, ?, 1, ?, 5000, 5000, ?, 'PAID', 'COMPLETED') RETURNING sale_id`),
  lines:
    prepare(`INSERT INTO pos_sale_items (sale_id, product_id, quantity, unit_price, cost_price, line_total)
    VALUES ${repeat('(?, ?, 1, 1000, 600, 1000)')}`),
  payment:
    prepare(`INSERT INTO pos_sale_payments (sale_id, created_at, updated_at, received_at, payment_method_id,
      amount, session_id, session_method_id, register_id) VALUES (?, ?, ?, ?, ?, 5000, ?, ?, ?)`),
  take: prepare(`UPDATE inventory SET quantity = ROUND(quantity - 1, 6), last_updated = ?
    WHERE product_id = ? AND location_id = ? AND quantity >= 1`),
  movements:
    prepare(`INSERT INTO stock_movements (product_id, location_id, quantity, movement_type, reference_id,
      reference_type, created_by, created_at) VALUES ${repeat("(?, ?, 1, 'OUT', ?, 'POS_SALE', 1, ?)")}`),
  link: prepare('UPDATE pos_sales SET register_session_id = ? WHERE sale_id = ?'),
  cycle: prepare(
    `SELECT cycle_id FROM pos_cash_operational_cycles WHERE terminal_id = ? AND status = 'OPEN'`,
  ),
};
const { series } = driver.prepare('SELECT series FROM document_numbers').get() ?? {};

/**
 * Stores the same sale as the measured request, without the server. User and terminal are looked
 * up before the transaction and the cycle after it, so the write lock is held only in between. The
 * invoice numbers start with `H-`, apart from the `OLD-` of the earlier sales.
 */
function sellWithStatements() {
  // Turns 2026-01-02T03:04:05.678Z into 2026-01-02 03:04:05, the UTC format that SQLite's
  // datetime() also returns.
  const now = new Date().toISOString().slice(0, 19).replace('T', ' ');
  statements.user(1);
  statements.terminal(terminal_id, 1);
  // IMMEDIATE takes the write lock at once. A plain BEGIN would take it at the first write, which
  // can fail if another connection has written since the first read.
  driver.exec('BEGIN IMMEDIATE');
  statements.session(terminal_id, 1);
  statements.location(location_id, 1);
  statements.cashier(1, 1);
  statements.products(1, ...products);
  statements.stock(location_id, ...products);
  statements.method(1, payment_method_id);
  const { session_method_id, register_id } = statements.register(session_id, payment_method_id) as Ids;
  statements.receive(5000, now, session_method_id);
  // Raises the counter first and reads it afterwards. Inside the transaction no other connection
  // can raise it in between, so the number belongs to this sale alone.
  statements.count(series as string);
  const { last_number } = statements.number(series as string) as Ids;
  const { sale_id } = statements.sale(
    location_id,
    terminal_id,
    `H-${last_number}`,
    now,
    payment_method_id,
  ) as Ids;
  // Flattens to the order of the placeholders: two values per line here, ten in all, and four per
  // product for the movements below, twenty in all.
  statements.lines(...products.flatMap(product_id => [sale_id, product_id]));
  statements.payment(sale_id, now, now, now, payment_method_id, session_id, session_method_id, register_id);
  for (const product_id of products) statements.take(now, product_id, location_id);
  statements.movements(...products.flatMap(product_id => [product_id, location_id, sale_id, now]));
  statements.link(session_id, sale_id);
  driver.exec('COMMIT');
  statements.cycle(terminal_id);
}

/** Adds sales of earlier days, each with a line, a payment and a stock movement. */
function addEarlierSales(from: number, to: number) {
  // Highest id before the insert. The lines, payments and movements below are made for ids above
  // it, so a second call doesn't add them again to sales that already have them.
  const { last } = driver.prepare('SELECT MAX(sale_id) AS last FROM pos_sales').get() as Ids;
  // A call with 0 and 10,000 creates the numbers 1 to 10,000, one sale per minute from 2020 on;
  // even a million of them end in November 2021. `1 + sale_id % 5` spreads the sales over the
  // product ids 1 to 5, so sale 12 gets product 3. The inventory isn't touched, only movements are
  // added. The checkpoint at the end moves the write-ahead log into the database and empties it,
  // so that the next measurement doesn't start with the log of this bulk insert.
  driver.exec(`BEGIN;
    WITH RECURSIVE numbers (number) AS (SELECT ${from + 1} UNION ALL SELECT number + 1 FROM numbers WHERE number < ${to})
    INSERT INTO pos_sales (company_id, location_id, terminal_id, invoice_number, cashier_id, sale_date,
      subtotal, total_amount, payment_method_id, payment_status, status)
    SELECT 1, ${location_id}, ${terminal_id}, 'OLD-' || number, 1,
      datetime('2020-01-01', '+' || number || ' minutes'), 1000, 1000, ${payment_method_id}, 'PAID', 'COMPLETED'
    FROM numbers;
    INSERT INTO pos_sale_items (sale_id, product_id, quantity, unit_price, cost_price, line_total)
    SELECT sale_id, 1 + sale_id % 5, 1, 1000, 600, 1000 FROM pos_sales WHERE sale_id > ${last};
    INSERT INTO pos_sale_payments (sale_id, payment_method_id, amount, received_at, created_at, updated_at)
    SELECT sale_id, payment_method_id, 1000, sale_date, sale_date, sale_date
    FROM pos_sales WHERE sale_id > ${last};
    INSERT INTO stock_movements (product_id, location_id, quantity, movement_type, reference_id, reference_type,
      created_by, created_at)
    SELECT 1 + sale_id % 5, location_id, 1, 'OUT', sale_id, 'POS_SALE', 1, sale_date
    FROM pos_sales WHERE sale_id > ${last};
    COMMIT; PRAGMA optimize = 0x10002; PRAGMA wal_checkpoint(TRUNCATE)`);
}

/**
 * Median time of each function, in microseconds. Alternates between them, so that all run under the same conditions.
 */
async function timesOf(calls: number, works: readonly (() => unknown)[]): Promise<number[]> {
  const times: number[][] = works.map(() => []);
  for (let call = 0; call < calls; call += 1) {
    // One call of each function per turn. Running all calls of one function first would let a slow
    // phase of the machine, or the growing number of sales, affect only that one.
    for (const [index, work] of works.entries()) times[index]?.push(await timeOf(1, work));
  }
  // A median isn't moved by a few slow calls, such as those that meet a checkpoint.
  return times.map(some => medianBy(some, time => time));
}

async function measure() {
  // Cost of a bare HTTP round trip with the same headers. It is subtracted from the sale, because
  // the baseline has no HTTP at all.
  const emptyPost = () =>
    fetch(`${server.address}/nothing`, { method: 'POST', headers }).then(reply => reply.text());
  const [floor = 0, empty = 0, whole = 0, atCounter = 0] = await timesOf(500, [
    sellWithStatements,
    emptyPost,
    () => post('/api/pos-cash/sales', sale),
    sellAtCounter,
  ]);
  const countSales = driver.prepare('SELECT COUNT(*) FROM pos_sales WHERE company_id = 1');
  // These only read, so fifty calls are enough to leave the number of sales alone. `products` is a
  // time here and hides the list of product ids of the same name.
  const [count = 0, page = 0, summary = 0, products = 0] = await timesOf(50, [
    () => countSales.get(),
    () => send('GET', '/api/pos-sales?limit=20'),
    () => send('GET', `/api/pos-cash/sessions/${other.session_id}`),
    () => send('GET', `/api/products/dropdown/all?location_id=${location_id}`),
  ]);
  // Times are in microseconds. The counter is compared with the whole sale, as both go over HTTP.
  // The count is taken off the page of sales and gets a limit of its own, because it grows with
  // the number of sales while the page itself should not.
  return {
    sale: { spent: whole - empty, floor, times: (whole - empty) / floor },
    counter: { atCounter, whole },
    reading: {
      'a page of sales, less its total': page - count,
      'a session summary': summary,
      'the products': products,
    },
    count,
  };
}

addEarlierSales(0, FEW);
// The result is dropped: this run warms up the server and the prepared statements before the one
// that counts.
await measure();
const few = await measure();
// Adds 990,000 more, numbered from 10,001, so the earlier sales come to a million and no `OLD-`
// number is used twice.
addEarlierSales(FEW, MANY);
// Lets the HTTP client notice connections that the server has closed meanwhile.
await pause(100);
const many = await measure();
await server.kill();
driver.close();

for (const [sales, { spent, floor, times }] of [
  [FEW, few.sale],
  [MANY, many.sale],
] as const) {
  report(
    `A cash sale of five lines after ${sales.toLocaleString('en')} others: ${times.toFixed(2)} times the same ` +
      `by hand (at most ${MAX_RATIO_TO_STATEMENTS}), ${spent.toFixed(0)} µs against ${floor.toFixed(0)} µs`,
    times <= MAX_RATIO_TO_STATEMENTS,
  );
}
for (const [sales, { atCounter, whole }] of [
  [FEW, few.counter],
  [MANY, many.counter],
] as const) {
  report(
    `The same at the counter, with a cycle and all that is read after it, after ${sales.toLocaleString('en')} others: ` +
      `${(atCounter / whole).toFixed(2)} times the sale alone (at most ${MAX_RATIO_AT_COUNTER}), ` +
      `${(atCounter / 1000).toFixed(1)} ms against ${(whole / 1000).toFixed(1)} ms`,
    atCounter <= whole * MAX_RATIO_AT_COUNTER,
  );
}
// Both objects come from measure() and have the same keys, so each reading finds its counterpart
// by name.
for (const [name, before] of Object.entries(few.reading)) {
  const after = many.reading[name as keyof typeof many.reading];
  report(
    `Reading ${name}: ${(after / before).toFixed(2)} times as long after ${MANY.toLocaleString('en')} sales ` +
      `(at most ${MAX_GROWTH}), ${(after / 1000).toFixed(1)} ms`,
    after <= before * MAX_GROWTH,
  );
}
report(
  `Counting the sales for their list: ${(many.count / 1000).toFixed(0)} ms (at most ${MAX_COUNT_MS})`,
  many.count <= MAX_COUNT_MS * 1000,
);
