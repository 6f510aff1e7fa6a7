import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '../../server/config/settings.ts';
import { db } from '../../server/lib/database.ts';
import { DatabaseError } from '../../server/lib/errors.ts';
import type { Lane } from '../../server/lib/readingLanes.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { aColleague } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

afterEach(() => vi.restoreAllMocks());

/** More than can be read at once, in both lanes. */
const LANES = Array.from({ length: 16 }, (_, number): Lane => (number % 2 ? 'lists' : 'reports'));
const REPORT = `WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < 4000000)
  SELECT COUNT(*) AS count FROM numbers`;

/** Whatever grows with the years of a shop. */
const LISTS = [
  '/api/pos-sales',
  '/api/stockMovements',
  '/api/stockMovements/expiring',
  '/api/stockMovements/expiring/by-product',
  '/api/activities',
  '/api/activities/filters/actions',
  '/api/activities/filters/entity-types',
  '/api/products',
  '/api/products/dropdown/all',
  '/api/categories',
  '/api/categories/dropdown',
  '/api/clients',
  '/api/clients/dropdown/all',
  '/api/suppliers',
  '/api/locations',
  '/api/reserved-quantities',
  '/api/credit-accounts',
  '/api/reserved-quantities/available',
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

// Elsewhere the database server reads beside this process, or there is one database for all.
test.runIf(db.dialect === 'sqlite' && !settings.phoneDataDir)(
  'a till sells while others wait for long reports and lists, and the lists then show the sale',
  async () => {
    const shop = await anOpenShop();
    const reports = LANES.map(lane => db.aside(() => db.select(REPORT), undefined, lane));
    const answered: string[] = [];
    const lists = LISTS.map(async path => {
      const { status, body } = await shop.owner.get(path);
      answered.push(path);
      return { path, status, rows: body.data.length };
    });
    expect((await shop.sell(shop.products[0] as number, 1)).status).toBe(201);
    expect(answered).toEqual([]);

    await Promise.all(reports);
    const replies = await Promise.all(lists);
    expect(replies.filter(({ status }) => status !== 200)).toEqual([]);
    expect(replies[0]).toEqual({ path: '/api/pos-sales', status: 200, rows: 1 });
  },
);

test('a list of thousands of rows arrives whole', async () => {
  const { owner, company_id } = await aShop();
  const names = Array.from({ length: 1201 }, (_, number) => `Café "${String(number).padStart(4, '0')}"`);
  for (const half of [names.slice(0, 600), names.slice(600)]) {
    await Product.createMany(half.map(name => ({ company_id, name, selling_price: 100 })));
  }
  const { headers, body } = await owner.get('/api/products/dropdown/all?search=Café');
  expect(headers.get('content-type')).toBe('application/json; charset=utf-8');
  expect(body).toMatchObject({ success: true, message: 'Products retrieved successfully' });
  expect(body.data.map((product: { name: string }) => product.name)).toEqual(names);
});

test.each([
  { door: 'who asks', reading: 'select', role: 'admin' },
  { door: 'what the role may do', reading: 'lists', role: 'cashier' },
  { door: 'the records', reading: 'lists', role: 'admin' },
] as const)('where $door cannot be read, because the database is gone, the answer is 503', async given => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { owner } = await aShop();
  const person = given.role === 'admin' ? owner : await aColleague(owner, given.role);
  vi.spyOn(db, given.reading).mockRejectedValue(new DatabaseError('Gone', 'PROTOCOL_CONNECTION_LOST'));
  const { status, body } = await person.get('/api/clients');
  expect(status).toBe(503);
  expect(body).toEqual({
    success: false,
    message: expect.stringContaining('Database connection failed'),
  });
});
