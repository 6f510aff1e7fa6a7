/*
 * Loads the server with work of one company and checks that requests of others, or of another
 * kind, still get their answers. `startWork` fills the queues under the name of a company, while
 * `blockClientReads` and `watchConnections` hold reads and sockets at a chosen point, so that
 * limits are checked without relying on timing alone. The two companies are created once and
 * shared, so rows that a test adds stay for the next ones. Each load must be stopped or released
 * before its test ends, or it would slow down the following test.
 */
import { Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '../../server/config/settings.ts';
import { db } from '../../server/lib/database.ts';
import type { ReadPurpose } from '../../server/lib/driver.ts';
import { type CallerName, currentCaller, runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { IDLE_TIMEOUT_MS } from '../../server/middleware/requestLimits.ts';
import { Setting } from '../../server/model/setting.ts';
import { lockSale } from '../../server/services/sales/savedSale.ts';
import { send } from '../support/server.ts';
import { anOpenShop, aShop, type Shop } from '../support/shop.ts';

// Hoisted, as the server creates its memory budgets while it loads, before an import inside the mock is ready.
const { MemoryBudget } = await vi.hoisted(() => import('../../server/lib/memoryBudget.ts'));
vi.mock('../../server/lib/memoryBudget.ts', () => ({
  /** Smaller budget, which a few long responses fill. */
  MemoryBudget: class extends MemoryBudget {
    /**
     * Just the size differs, so the tests still run the real accounting of the budget.
     */
    constructor(size: number) {
      super(size / 32);
    }
  },
}));

// The spies sit on the shared `db` object and on `Socket.prototype`, so without this they would
// also act in later tests.
afterEach(() => vi.restoreAllMocks());

const shop = await anOpenShop();
const neighbour = await aShop();

type Work = (gone: AbortSignal) => Promise<unknown>;

/**
 * The second statement keeps the database busy by counting four million generated rows, where no
 * sleep function is used.
 */
const LONG_READ =
  db.dialect === 'mysql'
    ? 'SELECT SLEEP(0.5)'
    : `WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < 4000000)
       SELECT COUNT(*) FROM numbers`;

const readFor =
  (purpose: ReadPurpose): Work =>
  gone =>
    db.queueReads(() => db.selectArrays(LONG_READ), { signal: gone, purpose });
/**
 * Keeps a transaction open for half a second without a statement; an abort rejects the pause and
 * so ends the callback early.
 */
const holdTransaction: Work = signal => db.transaction(() => pause(500, undefined, { signal }));
/**
 * A minute is far longer than the test should take, so in practice these slots become free through
 * the abort.
 */
const holdListSlot: Work = signal =>
  db.queueReads(() => pause(60_000, undefined, { signal }), { signal, purpose: 'list' });

/** Starts the same work many times at once as one company; `stop` aborts it. */
function startWork(company_id: number, times: number, work: Work) {
  // One controller serves all the works, so a single abort reaches those that run and those that
  // still wait.
  const asker = new AbortController();
  let done = 0;
  const works = Array.from({ length: times }, async () => {
    // Queues share their places out by caller, so the work has to run under the name of the
    // company. The count rises after success only; an aborted work rejects before it.
    await runAsCaller(company_id, () => work(asker.signal));
    done += 1;
  });
  // Created at once, so that each rejection already has a handler when `stop` aborts. Awaiting it
  // also ensures that no work is left over for the next test.
  const end = Promise.allSettled(works);
  return {
    countDone: () => done,
    stop() {
      asker.abort();
      return end;
    },
  };
}

const sell = () => shop.sell(shop.products[0] as number, 1);
const listClients = () => shop.owner.get('/api/clients');
const openDashboard = () => shop.owner.get('/api/dashboard/admin/stats');

// False on a phone, where all statements share one connection.
const hasReadConnections = !settings.phoneDataDir;

test.each([
  { asked: 'a sale', ask: sell, works: 'changes of another company', work: holdTransaction, who: neighbour },
  ...(hasReadConnections
    ? [
        {
          asked: 'a list',
          ask: listClients,
          works: 'lists of another company',
          work: readFor('list'),
          who: neighbour,
        },
        {
          asked: 'a dashboard',
          ask: openDashboard,
          works: 'reports of another company',
          work: readFor('report'),
          who: neighbour,
        },
        {
          asked: 'a list',
          ask: listClients,
          works: 'reports of its own company',
          work: readFor('report'),
          who: shop,
        },
      ]
    : []),
])('$asked does not wait for a hundred $works', async ({ ask, work, who }) => {
  // The hundred works start before the request is sent. If the request had to queue behind all of
  // them, `countDone` would be near 100 when the answer arrives; below 80 means that at least 21
  // were still unfinished.
  const others = startWork(who.company_id, 100, work);
  expect((await ask()).status).toBeLessThan(300);
  expect(others.countDone()).toBeLessThan(80);
  await others.stop();
});

test.runIf(db.dialect === 'mysql')('a sale that is being changed holds up no other company', async () => {
  const other = await anOpenShop();
  const { sale_id } = await other.lend(other.products[0] as number, 1);
  // The transaction ends after its callback, so the row of the other company stays locked during
  // the whole sale of this one.
  await db.transaction(async () => {
    await lockSale(sale_id, other.owner.user);
    expect((await sell()).status).toBe(201);
  });
});

test.runIf(hasReadConnections)(
  'a company with too many simultaneous requests gets 503, and other companies do not',
  async () => {
    const lists = startWork(neighbour.company_id, 600, holdListSlot);
    const replies = Array.from({ length: 50 }, () => neighbour.owner.get('/api/clients'));
    expect((await listClients()).status).toBe(200);
    // Must come before the replies are awaited, as accepted requests may wait behind works that
    // hold their slots for a minute.
    await lists.stop();
    const refused = (await Promise.all(replies)).find(({ status }) => status === 503);
    expect(refused?.body.message).toBe('The server is busy. Please try again in a moment');
  },
);

test.each([
  '/api/activities',
  '/api/quotations',
  '/api/reports/selling-report',
  '/api/stockMovements',
  '/api/users',
])('%s returns at most 5000 rows per page', async path => {
  const { status, body } = await shop.owner.get(`${path}?company_id=${shop.company_id}&limit=1000000`);
  // Some of these lists call the page size `itemsPerPage`, others only `limit`, which then serves
  // as the default.
  const { limit, itemsPerPage = limit } = body.pagination;
  expect([status, itemsPerPage]).toEqual([200, 5000]);
});

const blockClientReads = () => {
  const end = Promise.withResolvers<void>();
  const readers: CallerName[] = [];
  // Bound before the spy replaces the method; otherwise the mock would call itself.
  const read = db.selectArrays.bind(db);
  vi.spyOn(db, 'selectArrays').mockImplementation(async (sql, parameters) => {
    if (!sql.includes('FROM clients')) return read(sql, parameters);
    // Recorded before the wait, so `readers` names those who have reached the database, not those
    // still queued. Once released, later reads pass without waiting, as the promise stays
    // resolved.
    readers.push(currentCaller());
    await end.promise;
    return read(sql, parameters);
  });
  return { readers, letThemRead: end.resolve };
};

test('only a few of many simultaneous list requests read rows, and the others wait without using memory', async () => {
  const { readers, letThemRead } = blockClientReads();
  const lists = Array.from({ length: 30 }, () => neighbour.owner.get('/api/clients'));
  lists.push(listClients());
  // The shop asks last, behind 30 lists of its neighbour, and no read can finish yet. It can
  // appear here only if the free places are shared between companies instead of being given in
  // order of arrival.
  await expect.poll(() => readers).toContain(shop.company_id);
  expect(readers.length).toBeLessThan(10);
  letThemRead();
  expect((await Promise.all(lists)).map(({ status }) => status)).toEqual(Array(31).fill(200));
});

/** Collects the server's sockets of all requests that begin from now on. */
function watchConnections(meet = (_connection: Socket) => {}) {
  const connections = new Set<Socket>();
  const { setTimeout: wait } = Socket.prototype;
  vi.spyOn(Socket.prototype, 'setTimeout').mockImplementation(function (this: Socket, time, done) {
    // Client sockets of this process use the same prototype, so the idle time tells the server's
    // sockets apart.
    if (time === IDLE_TIMEOUT_MS) {
      connections.add(this);
      meet(this);
    }
    return wait.call(this, time, done);
  });
  return connections;
}

const triggerIdleTimeout = (connections: Set<Socket>) => {
  for (const connection of connections) connection.emit('timeout');
};

test('a connection that waits for a slow response is not closed as idle', async () => {
  const { readers, letThemRead } = blockClientReads();
  const connections = watchConnections();
  const list = listClients();
  // The list is now surely waiting for its rows, so the timeout strikes in the middle of a
  // request.
  await expect.poll(() => readers).toHaveLength(1);
  triggerIdleTimeout(connections);
  letThemRead();
  expect((await list).status).toBe(200);
});

test('responses that a client does not read use only the memory budget of its company, and are aborted', async () => {
  for (const { company_id } of [shop, neighbour]) {
    const texts = Array.from({ length: 80 }, (_, number) => ({
      company_id,
      setting_key: `text ${number}`,
      setting_value: 'a'.repeat(60_000),
    }));
    await Setting.createMany(texts.slice(0, 40));
    await Setting.createMany(texts.slice(40));
  }
  // Disables compression, which would shrink these texts to a few bytes.
  const headers = { 'accept-encoding': 'identity' };
  const read = ({ owner: { token }, company_id }: Shop) =>
    send('GET', `/api/settings?company_id=${company_id}`, { token, headers });
  // Refreshes the keep-alive connection, which the server might otherwise close before the next request.
  await neighbour.owner.get('/api/clients');
  // Corked socket: nothing of this response leaves the server.
  const connections = watchConnections(connection => connection.cork());
  // The handler is attached at once, so the later abort gives a value to compare instead of an
  // unhandled rejection.
  const unread = read(neighbour).catch(() => 'ended');
  // The response fills half of the memory budget; a company gets at most as much as it leaves free.
  const held = () => [...connections].map(({ writableLength }) => writableLength);
  // The 80 texts of 60,000 characters make a response of over 4.8 million bytes, more than the
  // 4,194,304 awaited here.
  await expect.poll(() => held()[0]).toBeGreaterThan(4 * 1024 * 1024);
  // New connections must be neither corked nor collected; the set keeps the unread one for the
  // timeout below.
  vi.restoreAllMocks();

  expect((await read(neighbour)).status).toBe(503);
  const whole = await read(shop);
  expect([whole.status, whole.body.data.settings.length]).toEqual([200, 80]);

  triggerIdleTimeout(connections);
  expect(await unread).toBe('ended');
  // Succeeds only if the abort has given the memory of the unread response back.
  expect((await read(neighbour)).status).toBe(200);
});
