/*
 * Checks that heavy work in the name of one company does not hold up requests of another, nor
 * reports the lists of the same company. The function begin starts many slow reads or transactions
 * at once and counts those that finish, while a test sends an ordinary request and looks at the
 * count when the reply arrives. Both shops are created while the module loads and shared by the
 * tests, so each load has to be stopped before the next case starts. A last test checks the
 * largest page that a list gives.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { settings } from '../../server/config/settings.ts';
import { db } from '../../server/lib/database.ts';
import type { Lane } from '../../server/lib/readingLanes.ts';
import { inNameOf } from '../../server/lib/turnstile.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

const shop = await anOpenShop();
const neighbour = await aShop();

type Work = (gone: AbortSignal) => Promise<unknown>;

/**
 * Takes long without touching a table. On MySQL it sleeps for half a second, otherwise it counts
 * four million generated numbers.
 */
const LONG_READ =
  db.dialect === 'mysql'
    ? 'SELECT SLEEP(0.5)'
    : `WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < 4000000)
       SELECT COUNT(*) FROM numbers`;

/**
 * The lane decides which other reads this one competes with, and the signal lets a read be given
 * up when its asker is gone.
 */
const readIn =
  (lane: Lane): Work =>
  gone =>
    db.aside(() => db.lists(LONG_READ), gone, lane);
/**
 * Holds a transaction open for half a second without a statement of its own. An abort rejects the
 * pause, which ends the transaction early.
 */
const change: Work = signal => db.transaction(() => pause(500, undefined, { signal }));

/** Begins the same work many times at once, in the name of a company, which may lose interest in it. */
function begin(company_id: number, times: number, work: Work) {
  const asker = new AbortController();
  let done = 0;
  const works = Array.from({ length: times }, async () => {
    // Work that is aborted rejects here and skips the increment, so the counter covers completed
    // work only.
    await inNameOf(company_id, () => work(asker.signal));
    done += 1;
  });
  // Attached at once, not in stop, so that rejections after the abort are handled and waiting for
  // the end does not throw.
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

// On a phone all statements share one connection.
const readsAside = !settings.phoneDataDir;

test.each([
  { asked: 'a sale', ask: sell, works: 'changes', work: change, who: neighbour },
  ...(readsAside
    ? [
        { asked: 'a list', ask: listClients, works: 'lists', work: readIn('lists'), who: neighbour },
        {
          asked: 'a dashboard',
          ask: openDashboard,
          works: 'reports',
          work: readIn('reports'),
          who: neighbour,
        },
        {
          asked: 'a list',
          ask: listClients,
          works: 'reports of its own',
          work: readIn('reports'),
          who: shop,
        },
      ]
    : []),
])('$asked does not wait until a hundred $works are done', async ({ ask, work, who }) => {
  const others = begin(who.company_id, 100, work);
  expect((await ask()).status).toBeLessThan(300);
  // A request that queued behind the whole load would find 100 done. Fewer than 80 shows that it
  // overtook a good part of it, without depending on exact timing.
  expect(others.countDone()).toBeLessThan(80);
  await others.stop();
});

test.runIf(readsAside)(
  'a company that asks for far too much at once is told so, and its neighbour is not',
  async () => {
    // The 600 reads fill the queue of the neighbour before its 50 requests arrive. At least one of
    // those has to be refused with 503, while the other shop is still served.
    const lists = begin(neighbour.company_id, 600, readIn('lists'));
    const replies = Array.from({ length: 50 }, () => neighbour.owner.get('/api/clients'));
    expect((await listClients()).status).toBe(200);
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
])('%s never gives more rows than an export asks for', async path => {
  const { status, body } = await shop.owner.get(`${path}?company_id=${shop.company_id}&limit=1000000`);
  // Some of these lists report the page size as itemsPerPage and others as limit, so the second
  // stands in when the first is absent.
  const { limit, itemsPerPage = limit } = body.pagination;
  expect([status, itemsPerPage]).toEqual([200, 5000]);
});
