/*
 * Fills the read queue, cancels requests, counts statements and makes the database fail, to check
 * that a till keeps selling and that lists arrive whole or are refused. Reads that may wait go
 * through `db.queueReads`, so tests block it with a promise that they resolve later, or spy on it
 * to see its signal. The tests for MySQL open a `MysqlDatabase` of their own and close it at the
 * end; they are skipped with another dialect. Spies on the shared `db` are taken off after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '../../server/config/settings.ts';
import { db } from '../../server/lib/database.ts';
import { BusyError, DatabaseError, TooSlowError } from '../../server/lib/errors.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { Setting } from '../../server/model/setting.ts';
import { aColleague, address, type Reply } from '../support/server.ts';
import { anOpenShop, aShop, type OpenShop } from '../support/shop.ts';

afterEach(() => vi.restoreAllMocks());

/** Occupies all slots of the read queue with reports and lists of other companies until `end` is called. */
function occupyReadQueue() {
  // One promise holds all sixteen reads, so `end` frees them together. Each read has its own
  // caller, since the queue also limits a single caller; even numbers ask for a report and odd
  // ones for a list.
  const { promise, resolve } = Promise.withResolvers<void>();
  const reads = Array.from({ length: 16 }, (_, number) =>
    runAsCaller(`reader ${number}`, () =>
      db.queueReads(() => promise, { purpose: number % 2 ? 'list' : 'report' }),
    ),
  );
  const end = () => {
    resolve();
    return Promise.all(reads);
  };
  return { end };
}

// False on a phone, where all statements share one connection.
const hasReadConnections = !settings.phoneDataDir;

/** Lists that grow with the age of a shop. */
const GROWING_LISTS = [
  '/api/pos-sales',
  '/api/stockMovements',
  '/api/stockMovements/expiring',
  '/api/activities',
  '/api/activities/filters/actions',
  '/api/activities/filters/entity-types',
  '/api/products',
  '/api/categories',
  '/api/clients',
  '/api/suppliers',
  '/api/locations',
  '/api/credit-accounts',
  '/api/quotations',
  '/api/checklist-templates',
  '/api/checklist-submissions',
  '/api/dian/documents',
  '/api/domain-event-traces',
  '/api/pos-cash/sessions',
  '/api/pos-cash/accounts',
  '/api/pos-cash/dashboard/payment-methods',
  '/api/pos-cash/fund-balances',
  '/api/pos-cash/fund-movements',
];

/** Lists that the counter and the sign-in need, so they do not wait in the read queue. */
const COUNTER_LISTS = [
  '/api/auth/login-companies',
  '/api/categories/dropdown',
  '/api/clients/dropdown/all',
  '/api/pos-cash/sessions/open',
  '/api/products/dropdown/all',
  '/api/products/dropdown/changes',
  '/api/reserved-quantities',
  '/api/reserved-quantities/available',
  '/api/stockMovements/expiring/by-product',
];

test('a till sells while others wait for long reports and lists, and the lists then show the sale', async () => {
  const shop = await anOpenShop();
  const others = occupyReadQueue();
  const answered: string[] = [];
  // The requests start here without being awaited, and `answered` records which of them got past
  // the queue.
  const lists = GROWING_LISTS.map(async path => {
    const { status, body } = await shop.owner.get(path);
    answered.push(path);
    return { path, status, rows: body.data.length };
  });
  expect((await shop.sell(shop.products[0] as number, 1)).status).toBe(201);
  expect(answered).toEqual([]);
  const needed = await Promise.all(COUNTER_LISTS.map(path => shop.owner.get(path)));
  expect(needed.map(({ status }) => status)).toEqual(COUNTER_LISTS.map(() => 200));

  // The slots must be freed before the lists are awaited, or the test would wait forever.
  await others.end();
  const replies = await Promise.all(lists);
  expect(replies.filter(({ status }) => status !== 200)).toEqual([]);
  // This list was asked for before the sale but is read after it, so it has one row.
  expect(replies[0]).toEqual({ path: '/api/pos-sales', status: 200, rows: 1 });
});

test('a request whose client has left gives its slot to the next one', async () => {
  const { owner, company_id } = await aShop();
  const { promise, resolve } = Promise.withResolvers<void>();
  const asker = new AbortController();
  const read = () =>
    runAsCaller(company_id, () => db.queueReads(() => promise, { signal: asker.signal, purpose: 'list' }));
  // Catching turns a refusal into a value, which the race below can return and which leaves no
  // unhandled rejection.
  const reads = Array.from({ length: 600 }, () => read().catch((error: unknown) => error));
  // The first rejection shows that the queue of this company is full.
  expect(await Promise.race(reads)).toBeInstanceOf(BusyError);
  // This must come before the twenty requests: they belong to the same company, whose queue stays
  // full until the waiting reads give up their places.
  asker.abort();
  const replies = Array.from({ length: 20 }, () => owner.get('/api/clients'));
  // The work does not listen to the signal, so reads that had already begun end only with this
  // promise.
  resolve();
  expect((await Promise.all(replies)).map(({ status }) => status)).toEqual(Array(20).fill(200));
  await Promise.all(reads);
});

test.each(['aborted', 'refused'])('reads are cancelled when their request was %s', async ending => {
  const { owner } = await aShop();
  const reading = vi.spyOn(db, 'queueReads');
  // Without a `company_id` the report answers 400, but a read has been queued by then, and its
  // signal is checked below.
  if (ending === 'refused') expect((await owner.get('/api/reports/selling-report')).status).toBe(400);
  else {
    const asker = new AbortController();
    // The client leaves at the moment the server asks for the read, so the request is certainly
    // under way.
    reading.mockImplementationOnce(async () => asker.abort());
    const headers = { authorization: `Bearer ${owner.token}` };
    await expect(fetch(`${address}/api/clients`, { headers, signal: asker.signal })).rejects.toThrow();
  }
  // Polls because the server may notice the end of the request later than the client does.
  await expect.poll(() => reading.mock.lastCall?.[1]?.signal?.aborted).toBe(true);
});

/** A business day with one session and one cash cycle, a sale on credit and a sale dated earlier. */
async function recordBusinessDay({ owner, terminal_id, client_id, products, sell }: OpenShop) {
  const cash = '/api/pos-cash';
  const cycle = await owner.post(`${cash}/operational-cycles/open`, { terminal_id });
  await sell(products[0] as number, 1, { sale_date: '2026-01-10 09:00:00' });
  await sell(products[0] as number, 1, { payment_status: 'PENDING', client_id });
  // The cycle is closed before its session, and a new session is opened last, so that the next day
  // can start and sell.
  await owner.post(`${cash}/operational-cycles/${cycle.body.data.cycle_id}/close`);
  const [session] = (await owner.get(`${cash}/sessions`)).body.data;
  await owner.post(`${cash}/sessions/${session.session_id}/close`);
  await owner.post(`${cash}/sessions/open`, { terminal_id });
}

test('no request needs more statements after more days', async () => {
  const shop = await anOpenShop({ products: [{ stock: 100 }] });
  const { owner, company_id, products } = shop;
  const { sale_id } = (await shop.sell(products[0] as number, 1)).body.data.sale;
  // Puts the payment on an earlier date than the recorded days, so that the request below changes
  // an old sale.
  await db.run("UPDATE pos_sale_payments SET received_at = '2026-01-10 09:00:00' WHERE sale_id = ?", [
    sale_id,
  ]);
  const paths = [
    ...GROWING_LISTS,
    ...COUNTER_LISTS,
    '/api/dashboard/admin/stats',
    `/api/reports/selling-report?company_id=${company_id}`,
  ];
  const requests: Record<string, () => Promise<Reply>> = {
    'the change of an old sale': () => owner.put(`/api/pos-sales/${sale_id}`, { notes: 'Domicilio' }),
    ...Object.fromEntries(paths.map(path => [path, () => owner.get(path)])),
  };
  const count = async () => {
    const counts = new Map<string, number>();
    for (const [name, ask] of Object.entries(requests)) {
      // The queue would repeat, and so count twice, the statements of a list that takes too long.
      vi.spyOn(db, 'queueReads').mockImplementation(work => work());
      const asked = (['select', 'selectArrays', 'run'] as const).map(way => vi.spyOn(db, way));
      expect([name, (await ask()).status]).toEqual([name, 200]);
      counts.set(name, asked.flatMap(({ mock }) => mock.calls).length);
      // Spying again on a spied method would go on with the old calls, so the spies are removed
      // before the next request is counted.
      vi.restoreAllMocks();
    }
    return counts;
  };
  // The first count needs a day too; otherwise a list that was empty could gain statements just by
  // having rows.
  await recordBusinessDay(shop);
  const before = await count();
  for (let day = 0; day < 3; day += 1) await recordBusinessDay(shop);
  const after = await count();
  // Three days add three sessions, so a list with one statement per session would go up by three
  // and be named here. A lower count passes.
  expect([...after].filter(([name, times]) => times > (before.get(name) ?? 0))).toEqual([]);
});

const MYSQL_TABLE = 'information_schema.collations';
/**
 * Four copies are joined without a condition: 200 rows in each would make 1.6 billion
 * combinations. The alias `d` at the end is what the process list is searched for below.
 */
const ENDLESS = `SELECT COUNT(*) FROM ${MYSQL_TABLE} a, ${MYSQL_TABLE} b, ${MYSQL_TABLE} c, ${MYSQL_TABLE} d`;

test.runIf(db.dialect === 'mysql')(
  'ten connections are enough for simultaneous sales and reads',
  async () => {
    const { server } = settings.database;
    // The server itself refuses this user an eleventh connection, so opening too many would make
    // one of the sixty tasks below fail.
    await db.run('CREATE USER few@localhost WITH MAX_USER_CONNECTIONS 10');
    await db.run(`GRANT ALL ON ${server.database}.* TO few@localhost`);
    const { MysqlDatabase } = await import('../../server/lib/mysqlDatabase.ts');
    const database = new MysqlDatabase({ ...server, user: 'few' });
    const sell = (company: number) =>
      runAsCaller(company, async () => {
        const sale = await database.begin();
        await sale.read('SELECT SLEEP(0.1)', []);
        await sale.commit();
      });
    const sales = Array.from({ length: 30 }, (_, company) => sell(company));
    const reads = (['till', 'list', 'report'] as const).flatMap(purpose =>
      Array.from({ length: 10 }, () =>
        database.queuedReader.read('SELECT SLEEP(0.1)', [], { purpose, seconds: 60 }),
      ),
    );
    await Promise.all([...sales, ...reads]);
    await database.close();
  },
);

test.runIf(db.dialect === 'mysql')(
  'a statement that takes too long is ended, and the next one is read',
  async () => {
    const { MysqlDatabase } = await import('../../server/lib/mysqlDatabase.ts');
    const database = new MysqlDatabase(settings.database.server);
    await expect(database.queuedReader.read(ENDLESS, [], { purpose: 'list', seconds: 0.1 })).rejects.toThrow(
      TooSlowError,
    );
    // An order to end the slow statement that came too late would hit this one instead. Rows
    // arrive as arrays of values, hence `[[2]]`.
    expect(
      (await database.queuedReader.read('SELECT 2', [], { purpose: 'list', seconds: 60 })).lists,
    ).toEqual([[2]]);
    await database.close();
  },
);

test.runIf(db.dialect === 'mysql').each([new TooSlowError(), new Error('Gone')])(
  'a statement that is cancelled with "%s" ends, and its connection stays open',
  async reason => {
    const { MysqlDatabase } = await import('../../server/lib/mysqlDatabase.ts');
    const database = new MysqlDatabase(settings.database.server);
    // Asks through the shared `db`, not the database under test, so looking takes none of its
    // connections. This statement ends in a quote when it searches for `collations d`, so it does
    // not find itself.
    const connectionsWhere = async (condition: string) => {
      const sql = `SELECT id FROM information_schema.processlist WHERE ${condition}`;
      return (await db.selectArrays(sql)).map(([id]) => id);
    };
    const asker = new AbortController();
    const limits = { purpose: 'report', seconds: 600, signal: asker.signal } as const;
    // The expectation is attached before the abort, so the rejection has a handler. `toBe` asks
    // for the very object passed to `abort`, not a copy or a wrapper.
    const read = expect(database.queuedReader.read(ENDLESS, [], limits)).rejects.toBe(reason);
    // While it is prepared, the text is visible as well, and disappears for a moment.
    const isReading = "command = 'Execute' AND info LIKE '%collations d'";
    await expect.poll(() => connectionsWhere(isReading)).toHaveLength(1);
    const [connection] = await connectionsWhere(isReading);
    asker.abort(reason);
    await read;
    // The same id, now idle, shows that the connection survived; a new connection would have
    // another id.
    await expect.poll(() => connectionsWhere("command = 'Sleep'")).toContain(connection);
    await database.close();
  },
);

test('a list of thousands of rows arrives whole', async () => {
  const { owner, company_id } = await aShop();
  // Four digits make the order by name equal to the order of creation. The quotes and the accent
  // must survive the way through JSON.
  const names = Array.from({ length: 1201 }, (_, number) => `Café "${String(number).padStart(4, '0')}"`);
  for (const half of [names.slice(0, 600), names.slice(600)]) {
    await Product.createMany(half.map(name => ({ company_id, name, selling_price: 100 })));
  }
  const { headers, body } = await owner.get('/api/products/dropdown/all?search=Café');
  expect(headers.get('content-type')).toBe('application/json; charset=utf-8');
  expect(body).toMatchObject({ success: true, message: 'Products retrieved successfully' });
  expect(body.data.map((product: { name: string }) => product.name)).toEqual(names);
});

test.runIf(hasReadConnections)(
  'a list that would fill the memory of the server is refused, and not cut',
  async () => {
    const { owner, company_id } = await aShop();
    const long = { company_id, setting_value: 'a'.repeat(65_000) };
    for (let part = 0; part < 7; part += 1) {
      const keys = Array.from({ length: 50 }, (_, number) => `text ${part} ${number}`);
      await Setting.createMany(keys.map(setting_key => ({ ...long, setting_key })));
      const { status, body } = await owner.get(`/api/settings?company_id=${company_id}`);
      // Each part adds 50 × 65,000 = 3.25 million characters: up to 300 settings with 19.5 million
      // arrive whole, and 350 with 22.75 million are refused.
      if (part < 6) expect(body.data.settings).toHaveLength((part + 1) * 50);
      else expect([status, body.message]).toEqual([400, 'This list is too long. Ask for a part of it']);
    }
  },
);

test.each([
  { subject: 'the user', reading: 'select', role: 'admin' },
  { subject: 'the permissions', reading: 'selectArrays', role: 'cashier' },
  { subject: 'the records', reading: 'selectArrays', role: 'admin' },
] as const)('when the database fails while reading $subject, the response is 503', async given => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { owner } = await aShop();
  const person = given.role === 'admin' ? owner : await aColleague(owner, given.role);
  // Comes after the people are created, since from here on every call of this method fails.
  vi.spyOn(db, given.reading).mockRejectedValue(new DatabaseError('Gone', 'PROTOCOL_CONNECTION_LOST'));
  const { status, body } = await person.get('/api/clients');
  expect(status).toBe(503);
  expect(body).toEqual({
    success: false,
    message: expect.stringContaining('Database connection failed'),
  });
});
