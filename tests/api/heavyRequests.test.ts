import { gzipSync } from 'node:zlib';
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { runAsCaller, WAIT_TIMEOUT_MS } from '../../server/lib/fairSemaphore.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { createSale } from '../support/sales.ts';
import { countServedDuring } from '../support/servedMeanwhile.ts';
import { address, anOwner, send } from '../support/server.ts';
import { aShop } from '../support/shop.ts';

const owner = await anOwner();

test.each([
  ['an e-mail address with thousands of full stops', { email: `a@${'a.'.repeat(4500)}@` }, 400],
  ['a body larger than allowed before the sign-in', { email: 'a'.repeat(11_000) }, 401],
])('%s is refused without long computation', async (_request, details, status) => {
  const account = { username: 'rosa', full_name: 'Rosa', password: 'secret-1', company_name: 'Rosa' };
  const reply = await send('POST', '/api/auth/register', { body: { ...account, ...details } });
  expect(reply.status).toBe(status);
});

test('only a signed-in user may send megabytes', async () => {
  const body = { name: 'Granos', notes: Array(40).fill('a'.repeat(50_000)) };
  expect((await owner.post('/api/categories', body)).status).toBe(201);
  const stranger = await send('POST', '/api/categories', { token: 'of yesterday', body });
  expect([stranger.status, stranger.body.message]).toEqual([401, 'Invalid token']);
});

const JSON_TYPE = 'application/json';
const FORM_TYPE = 'application/x-www-form-urlencoded';
const MANY_PARTS = `--x\r\n${'a:b\r\n'.repeat(1900)}\r\n`.repeat(100);

const postText = async (type: string, body: string | Buffer<ArrayBuffer>, path = '/api/categories') => {
  const headers = { authorization: `Bearer ${owner.token}`, 'content-type': type };
  const reply = await fetch(address + path, { method: 'POST', headers, body });
  return [reply.status, (await reply.json()).message];
};

test('a compressed body is refused', async () => {
  const reply = await fetch(`${address}/api/categories`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${owner.token}`,
      'content-type': 'application/json',
      'content-encoding': 'gzip',
    },
    body: gzipSync(JSON.stringify({ name: 'Granos', notes: 'a'.repeat(9_000_000) })),
  });
  expect(reply.status).toBe(415);
});

test.each<[string, Parameters<typeof postText>, number, string]>([
  ['a form of megabytes', [FORM_TYPE, `name=${'+'.repeat(9_000_000)}`], 413, 'This form is too long'],
  ['a text of megabytes', [JSON_TYPE, `{"name":"${'a'.repeat(9_000_000)}"}`], 400, 'A text is too long'],
  ['JSON in Latin-1', [JSON_TYPE, Buffer.from('{"name":"Café"}', 'latin1')], 415, 'Only UTF-8 is read'],
  [
    'a form of many parts',
    ['multipart/form-data; boundary=x', MANY_PARTS, '/api/files'],
    400,
    'Upload error: Too many parts',
  ],
])('%s is refused before it is parsed', async (_what, request, status, message) => {
  expect(await postText(...request)).toEqual([status, message]);
});

test.each([
  ['', 201],
  [';charset=utf-8', 201],
  ['; Charset="UTF-8"; version=1', 201],
  ['; charset=UTF-16LE', 415],
  ['; charset = "utf-16le"', 415],
  ['; charset=utf-7; charset=utf-8', 415],
  ['; charset=iso-8859-1', 415],
])('JSON and forms with the parameters "%s" answer %i', async (parameters, status) => {
  const name = crypto.randomUUID();
  expect((await postText(JSON_TYPE + parameters, JSON.stringify({ name })))[0]).toBe(status);
  expect((await postText(FORM_TYPE + parameters, `name=${name}+2`))[0]).toBe(status);
});

const searching = await aShop({ products: [{ name: 'ñ'.repeat(100) }] });
const { client_id, company_id } = searching;
await Client.update({ name: 'ñ'.repeat(100) }, { client_id });
await createSale(searching, { client_id, payment_status: 'PENDING' });
await searching.owner.post('/api/categories', { company_id, name: 'ñ'.repeat(100) });

test.each(['categories', 'clients', 'products', 'credit-accounts'])(
  'a search of the %s uses only its first hundred letters',
  async list => {
    const found = async (search: string) =>
      (await searching.owner.get(`/api/${list}?search=${search}`)).body.data.length;
    expect(await found(`${'ñ'.repeat(100)}${'_a'.repeat(1000)}`)).toBe(1);
    expect(await found(`${'ñ'.repeat(99)}a`)).toBe(0);
  },
);

test('the server answers other requests during a request with a thousand steps', async () => {
  const { owner, products } = await aShop();
  const presentations = Array.from({ length: 1000 }, (_, index) => ({
    name: `Caja ${index}`,
    equivalence_units: 1,
    sale_price: 1,
  }));
  const change = { product_id: products[0], presentations };
  // Fake clock: each step seems to take a second, so the work is split up on a fast machine too.
  let now = performance.now();
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  const changing = owner.put('/api/product-presentations/bulk', change);
  expect(await countServedDuring(changing)).toBeGreaterThan(50);
  vi.restoreAllMocks();
  expect((await changing).status).toBe(200);
});

const many = Array(1001).fill({});
test.each([
  ['a sale', '/api/pos-cash/sales', { saleItems: many }],
  ['a list in a list', '/api/pos-terminals', { registers: [{ payment_method_ids: many }] }],
  [
    'lists of lists',
    '/api/pos-terminals',
    { registers: Array(11).fill({ payment_method_ids: many.slice(1) }) },
  ],
  ['a record', '/api/categories', Object.fromEntries(many.entries())],
  [
    'all in all',
    '/api/categories',
    { list: Array(1000).fill(Object.fromEntries(many.slice(-50).entries())) },
  ],
])('%s of more entries than any shop has is refused before anything is read', async (_, path, body) => {
  const read = vi.spyOn(db, 'select');
  const reply = await owner.post(path, body);
  expect([reply.status, reply.body.message]).toEqual([
    400,
    'These are too many entries at once. Send them in parts',
  ]);
  expect(read).not.toHaveBeenCalled();
  read.mockRestore();
});

test('a request that has waited ten seconds for a busy database is asked to try again', async () => {
  const end = Promise.withResolvers<void>();
  const held = Array.from({ length: db.dialect === 'mysql' ? 10 : 1 }, async (_, company) => {
    const started = Promise.withResolvers<void>();
    const transaction = runAsCaller(company, () =>
      db.transaction(() => {
        started.resolve();
        return end.promise;
      }),
    );
    await started.promise;
    return { transaction };
  });
  const others = await Promise.all(held);
  const wait = setTimeout;
  vi.stubGlobal('setTimeout', (work: () => void, time: number) =>
    wait(work, time === WAIT_TIMEOUT_MS ? 10 : time),
  );
  const reply = await owner.post('/api/categories', { name: 'Granos' });
  vi.unstubAllGlobals();
  end.resolve();
  await Promise.all(others.map(({ transaction }) => transaction));
  expect([reply.status, reply.body.message]).toEqual([
    503,
    'The server is busy. Please try again in a moment',
  ]);
});
