/*
 * Checks, over HTTP, what a client can rely on when it repeats a request or has lost the answer. A
 * request carries a `request_id`; the tests send the same id again or look it up with `ask`, then
 * compare the answers with each other, with the stock and with the rows of `CompletedRequest`. Ids
 * are kept per company and each test opens its own shop, so fixed ids such as 'lost' do not meet
 * those of another test. Later tests look at what is kept of a request, and at changes during
 * which the database reports a failure.
 */
import { hash } from 'node:crypto';
import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { isDeepStrictEqual } from 'node:util';
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { DatabaseError } from '../../server/lib/errors.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { CompletedRequest } from '../../server/model/completedRequest.ts';
import { Log } from '../../server/model/log.ts';
import { cleanUpOldRequests } from '../../server/services/requestCleanupService.ts';
import { aColleague, address, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/**
 * Answers with the stored `data` of that request, or with null if the person's company has none
 * under this id. Asking is more than a read: an id that was answered with null is refused when its
 * request arrives afterwards.
 */
const ask = (person: Person, request_id: string) => person.post(`/api/pos-cash/sent-sales/${request_id}`);

test('a cashier who may no longer sell can still ask for the outcome of an earlier sale', async () => {
  const shop = await anOpenShop();
  const [rice = 0] = shop.products;
  const cashier = await aColleague(shop.owner, 'cashier');
  const sale = (await shop.sell(rice, 1, { request_id: 'lost' })).body.data;
  await shop.owner.put(`/api/users/${cashier.user.user_id}`, { role: 'user' });
  // Proves that the role change has taken effect, and that a known request_id does not replace the
  // missing permission. Without this line the lookup below might succeed only because the cashier
  // could still sell.
  expect((await cashier.post('/api/pos-cash/sales', { request_id: 'lost' })).status).toBe(403);

  expect((await ask(cashier, 'lost')).body.data).toEqual(sale);
  expect((await ask(cashier, 'never came')).body.data).toBeNull();
  // The owner of another shop gets null for the same id. The cashier then asks once more, to show
  // that the stranger's question left the stored answer untouched.
  const stranger = (await anOpenShop()).owner;
  expect((await ask(stranger, 'lost')).body.data).toBeNull();
  expect((await ask(cashier, 'lost')).body.data).toEqual(sale);
});

test('a sale that was reported as not stored is refused when its request arrives later', async () => {
  // A stock of 100 is far more than the 12 attempts need, so a refusal below cannot come from a
  // lack of stock.
  const shop = await anOpenShop({ products: [{ stock: 100 }] });
  const [rice = 0] = shop.products;
  const told: boolean[] = [];
  for (const request_id of Array.from({ length: 12 }, (_, index) => `late-${index}`)) {
    const sell = () => shop.sell(rice, 1, { request_id });
    const question = () => ask(shop.owner, request_id);
    // `told` grows by one per round, so even rounds send the sale first and odd rounds the
    // question.
    const isEarly = told.length % 2 === 0;
    const [first, second] = await Promise.all(isEarly ? [sell(), question()] : [question(), sell()]);
    const [sale, answer] = isEarly ? [first, second] : [second, first];
    // Either request may win the race, so no fixed outcome is expected, only that both answers
    // agree: data goes with 201, null with 409. A sale that is reported as missing and stored all
    // the same would break this.
    expect(sale.status).toBe(answer.body.data ? 201 : 409);
    told.push(answer.body.data !== null);
  }
  // If 7 of the 12 questions were answered with a sale, the stock must be 93.
  expect(await shop.stockOf(rice)).toBe(100 - told.filter(Boolean).length);
});

test('a repeated create request creates one record, and its outcome can be looked up', async () => {
  const shop = await anOpenShop();
  const { owner, location_id, client_id, cash } = shop;
  const [product_id = 0] = shop.products;
  const { unit_id } = (await owner.get('/api/measurement-units?limit=1')).body.data[0];
  const user = {
    username: 'ana',
    email: 'ana@shop.co',
    full_name: 'Ana',
    password: 'secret-1',
    role: 'user',
  };
  // The key is the path to post to and also the source of the request_id. The first answer must be
  // 201, so a form has to be valid by itself in a freshly opened shop.
  const forms: Record<string, object> = {
    '/api/clients': { name: 'Ana' },
    '/api/suppliers': { name: 'Molino' },
    '/api/categories': { name: 'Granos' },
    '/api/locations': { name: 'Bodega' },
    '/api/products': { name: 'Leche', unit: 'u', selling_price: 900 },
    '/api/measurement-units': { name: 'Bulto', symbol: 'bto', family: 'package' },
    '/api/payment-methods': { name: 'Bono', type: 'OTHER' },
    '/api/users': user,
    '/api/roles': { name: 'mesero', permissions: ['products.read'] },
    '/api/pos-cash/terminals': {
      location_id,
      terminal_name: 'Caja 2',
      registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
    },
    '/api/weight-device-connections': { name: 'Balanza', device_type: 'mock', unit_id, config: {} },
    '/api/quotations': { client_id, items: [{ product_id, quantity: 1, unit_price: 1000 }] },
    '/api/stockMovements': {
      ...{ product_id, location_id, quantity: 1 },
      ...{ movement_type: 'IN', reference_type: 'ORDER_PURCHASE' },
    },
  };
  const told = [];
  for (const [path, form] of Object.entries(forms)) {
    // `/api/clients` becomes `-api-clients`. Slashes would split the id into several segments of
    // the path that `ask` builds.
    const request_id = path.replaceAll('/', '-');
    const create = () => owner.post(path, { ...form, request_id });
    // The awaits inside the array run one after the other, so the second request leaves only after
    // the first has been answered.
    const [first, second] = [await create(), await create()];
    const found = await ask(owner, request_id);
    // Compares two pairs at once: the whole bodies of both answers, and the data of the first with
    // the data that was looked up.
    const isOne = isDeepStrictEqual([first.body, first.body.data], [second.body, found.body.data]);
    // A refused form puts its message in place of true, so the comparison after the loop shows
    // which path failed and why.
    told.push([path, first.status === 201 ? isOne : first.body.message]);
  }
  expect(told).toEqual(Object.keys(forms).map(path => [path, true]));
});

test('a repeated change is carried out once, and its outcome can be looked up', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz' }, { name: 'Agua' }] });
  const { owner, terminal_id, client_id, session_id } = shop;
  const [rice = 0, water = 0] = shop.products;
  const { sale_id } = (await shop.sell(water, 1)).body.data.sale;
  const cycle = (await owner.post('/api/pos-cash/operational-cycles/open', { terminal_id })).body.data;
  // The order counts, as later entries build on earlier ones: the cycle opened above is closed by
  // the fourth entry before the fifth opens another at the same terminal.
  const changes: [method: 'post' | 'put' | 'delete', path: string, body?: object][] = [
    ['put', `/api/products/${rice}`, { name: 'Arroz', selling_price: 2100 }],
    ['post', `/api/pos-sales/${sale_id}/cancel`],
    ['post', `/api/pos-cash/sessions/${session_id}/close`, { methods: [] }],
    ['post', `/api/pos-cash/operational-cycles/${cycle.cycle_id}/close`],
    ['post', '/api/pos-cash/operational-cycles/open', { terminal_id }],
    ['delete', `/api/clients/${client_id}`],
    ['put', '/api/auth/profile', { full_name: 'Rosa' }],
  ];
  for (const [method, path, form] of changes) {
    const request_id = `${method} ${path}`.replaceAll('/', '-');
    const change = () => owner[method](path, { ...form, request_id });
    const [first, second] = [await change(), await change()];
    // Requires `success: true` as well, since two equal refusals would otherwise pass as a
    // repeated change.
    expect(second, path).toMatchObject({ status: first.status, body: { success: true } });
    expect(second.body, path).toEqual(first.body);
    // An answer without data is looked up as `{}`, because null already means that no such request
    // was stored.
    expect((await ask(owner, request_id)).body.data, path).toEqual(first.body.data ?? {});
  }
});

test('a new password is stored once, and no answer keeps its token', async () => {
  const { owner, company_id } = await anOpenShop();
  const form = { current_password: owner.password, new_password: 'secret-2', request_id: 'password' };
  const { body } = await owner.put('/api/auth/change-password', form);
  // Makes sure there is a token to search for, otherwise the check of the stored answer would
  // prove nothing.
  expect(body.data.token).toBeTypeOf('string');
  const kept = await CompletedRequest.findOne({ where: { company_id, request_id: 'password' } });
  expect(JSON.stringify(kept?.answer)).not.toContain(body.data.token);
});

test('an account can be charged only once, even with a new request_id, and a refused charge does not count', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }] });
  const [rice = 0] = shop.products;
  // The tab_id stays the same in all calls, so only the quantity and the request_id tell the
  // charges apart.
  const charge = (quantity: number, request_id: string) =>
    shop.sell(rice, quantity, { request_id, tab_id: 'table 1' });
  const answers = [
    await charge(11, 'too much'),
    await charge(3, 'first'),
    await charge(3, 'after the power cut'),
  ];
  // 11 units exceed the stock of 10 and are refused, which leaves the account open. The next
  // charge takes 3 and leaves 7; the last has a new request_id but meets an account that is
  // already charged.
  expect(answers.map(({ status }) => status)).toEqual([400, 201, 409]);
  expect(await shop.stockOf(rice)).toBe(7);
  // The same request_id and tab_id in another shop must not collide, as both count per company.
  expect(
    (await (await anOpenShop()).sell(rice, 1, { request_id: 'first', tab_id: 'table 1' })).status,
  ).not.toBe(409);
});

test('stored requests contain no passwords or keys, not even as a digest', async () => {
  const { owner, company_id } = await anOpenShop();
  const user = { username: 'ana', email: 'ana@secrets.co', full_name: 'Ana' };
  const setting = { company_id, setting_key: 'open_ai_api_key' };
  // `formOf` builds the form around a given secret, so that one request can be sent twice with
  // nothing but the secret changed.
  const requests: [method: 'post' | 'put' | 'patch', path: string, formOf: (secret: string) => object][] = [
    ['post', '/api/users', password => ({ ...user, password })],
    ['post', '/api/settings', setting_value => ({ ...setting, setting_value })],
    ['patch', `/api/settings/${company_id}/open_ai_api_key`, setting_value => ({ setting_value })],
    [
      'put',
      `/api/settings/bulk/${company_id}`,
      setting_value => ({ settings: [{ ...setting, setting_value }] }),
    ],
  ];
  for (const [index, [method, path, formOf]] of requests.entries()) {
    const send = (secret: string) =>
      owner[method](path, { ...formOf(secret), request_id: `secret ${index}` });
    // Both calls share a request_id. A different form under a used id is refused with 409, as the
    // next test shows, so two equal answers mean that the secret plays no part in recognising the
    // request.
    const [first, second] = [await send('1234567-first'), await send('7654321-other')];
    expect(first.body.success, path).toBe(true);
    // Equal responses, as a difference would reveal which secret was sent.
    expect(second.body, path).toEqual(first.body);
  }
  // Searches the whole log, not only the entries of this company. The digits at the start of both
  // secrets are what the pattern below looks for.
  const kept = [await CompletedRequest.findAll({ where: { company_id } }), await Log.findAll()];
  expect(JSON.stringify(kept)).not.toMatch(/1234567|7654321/);
});

test('digests of earlier versions are deleted, and their requests are recognised before and after that', async () => {
  const shop = await anOpenShop();
  const [rice = 0] = shop.products;
  const sell = () => shop.sell(rice, 1, { request_id: 'of the version before' });
  const { body } = await sell();
  const own = { company_id: shop.company_id, request_id: 'of the version before' };
  // Overwrites the digest with one that cannot match the form of this sale. The repeated sale must
  // still receive its stored answer instead of a 409.
  await CompletedRequest.update({ body_digest: hash('sha256', 'with a password') }, own);
  expect(await sell()).toMatchObject({ status: 201, body });
  await cleanUpOldRequests();
  expect((await CompletedRequest.findOne({ where: own }))?.body_digest).toBe('');
  // The clean-up leaves the row itself in place, so the sale is still answered from it and not
  // carried out again.
  expect(await sell()).toMatchObject({ status: 201, body });
  // Recognition must not become too generous either: the same id with another path and form is
  // still a conflict.
  const other = { name: 'Ana', request_id: own.request_id };
  expect((await shop.owner.post('/api/clients', other)).status).toBe(409);
  // `sell` ran three times but may take one unit only; otherwise the stock would be 7.
  expect(await shop.stockOf(rice)).toBe(9);
});

test('a long response is stored shortened, with the parts that the client needs', async () => {
  const shop = await anOpenShop({ products: [{ stock: 100 }] });
  const { owner, company_id } = shop;
  const [product_id = 0] = shop.products;
  // 60 lines of 1 × 1000 give the total of 60,000 expected below, and make the answer long enough
  // to be shortened.
  const saleItems = Array.from({ length: 60 }, () => ({ product_id, quantity: 1, unit_price: 1000 }));
  const { sale_id, invoice_number } = (await shop.sell(product_id, 1, { saleItems })).body.data.sale;
  const cancelled = await owner.post(`/api/pos-sales/${sale_id}/cancel`, { request_id: 'cancel' });
  const { payments, saleItems: lines } = cancelled.body.data;
  // The direct answer is complete. Only the stored copy loses its lines, while the payments are
  // kept.
  expect([payments.length, lines.length]).toEqual([1, 60]);
  const heard = (await ask(owner, 'cancel')).body.data;
  expect(heard).toMatchObject({
    sale_id,
    invoice_number,
    status: 'CANCELLED',
    total_amount: 60_000,
    payments,
  });
  expect(heard.saleItems).toEqual([]);

  // Nine values of 60,000 characters make 540,000, yet all stored requests of the company together
  // must stay below 50,000.
  const settings = Array.from({ length: 9 }, (_, index) => ({
    setting_key: `long ${index}`,
    setting_value: 'x'.repeat(60_000),
  }));
  const saved = await owner.put(`/api/settings/bulk/${company_id}`, { settings, request_id: 'long' });
  expect(saved.body.data).toMatchObject(settings);
  const kept = await CompletedRequest.findAll({ where: { company_id } });
  expect(JSON.stringify(kept).length).toBeLessThan(50_000);
});

test('a HEAD request is treated as a read, even with a request_id in its body', async () => {
  const { owner, company_id } = await anOpenShop();
  // The spy has no replacement, so reads still run and are merely recorded.
  const aside = vi.spyOn(db, 'queueReads');
  const body = JSON.stringify({ request_id: 'reading' });
  const headers = {
    authorization: `Bearer ${owner.token}`,
    'content-type': 'application/json',
    'content-length': body.length,
  };
  // Uses `node:http` because `fetch` refuses a body on a HEAD request.
  const asked = request(`${address}/api/products`, { method: 'HEAD', headers }).end(body);
  const [{ statusCode }] = (await once(asked, 'response')) as [IncomingMessage];
  expect(statusCode).toBe(200);
  expect(aside.mock.calls.map(([, reading]) => reading?.purpose)).toEqual(['list']);
  expect(await CompletedRequest.count({ company_id, request_id: 'reading' })).toBe(0);
});

test('a change is retried from its beginning after a deadlock', async () => {
  const { owner, company_id } = await anOpenShop();
  const { unit_id } = await MeasurementUnit.create({ company_id, code: 'bto', name: 'Bulto', symbol: 'bto' });
  const { product_id } = await Product.create({
    company_id,
    name: 'Papa',
    unit: 'bto',
    inventory_unit_id: unit_id,
  });
  // Fails the first call only; the next one reaches the real method. The product holds the unit's
  // symbol too, so the change spans two tables, and both must show 'blt' after the retry.
  vi.spyOn(Product, 'update').mockRejectedValueOnce(new DatabaseError('Deadlock', 'ER_LOCK_DEADLOCK'));
  expect((await owner.put(`/api/measurement-units/${unit_id}`, { symbol: 'blt' })).status).toBe(200);
  expect((await MeasurementUnit.findByKey(unit_id))?.symbol).toBe('blt');
  expect((await Product.findByKey(product_id))?.unit).toBe('blt');
});

test('a change is stored even if its log entry cannot be written', async () => {
  const { owner } = await anOpenShop();
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(Log, 'create').mockRejectedValueOnce(new DatabaseError('Deadlock', 'ER_LOCK_DEADLOCK'));
  const { status, body } = await owner.post('/api/clients', { name: 'Eva', request_id: 'without a log' });
  // One logged error shows that the failed entry was noticed, though the client still gets its
  // 201.
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
  expect(status).toBe(201);
  expect((await owner.get(`/api/clients/${body.data.client_id}`)).status).toBe(200);
});
