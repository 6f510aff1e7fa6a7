/*
 * Checks what remains of a user, supplier, terminal and payment method that were used and then
 * deleted. One shop is prepared while the tests are being collected, and most tests share it: the
 * history must still show the old names, lists and lookups must leave the records out, and new
 * records must not refer to them. The last two tests cover the other side, namely that a record
 * without references disappears entirely, and that the model definitions state which models can be
 * marked as deleted. Because the shop is shared, tests that add a colleague to it delete that
 * colleague again.
 */
import { afterAll, describe, expect, test } from 'vitest';
import type { AnyModel } from '../../server/lib/model/model.ts';
import { User } from '../../server/model/access/user.ts';
import { SupplierProduct } from '../../server/model/catalog/supplierProduct.ts';
import * as modelRegistry from '../../server/model/index.ts';
import { freezeClock } from '../support/clock.ts';
import { aSale } from '../support/sales.ts';
import { aColleague, send, signIn } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';
const NO_TERMINAL = 'No tienes permiso para operar este punto de venta';
const NO_METHOD = 'Selecciona un método de pago activo de la compañía';
const NO_SUPPLIER = 'El proveedor no pertenece a la compañía';

freezeClock(afterAll);

/** A shop whose second terminal was used and then deleted, with all records that belong to it. */
async function aShopWithPast() {
  const shop = await anOpenShop();
  const { owner, company_id, location_id, client_id, products } = shop;
  const [product_id = 0] = products;
  // Luz makes the requests of this history, so that her name ends up on the sale, the movements,
  // the quotation and the closed session before she is deleted.
  const luz = await aColleague(owner, 'admin', { username: 'luz', full_name: 'Luz Marina', location_id });
  const made = async (path: string, form: object) => {
    const { status, body } = await luz.post(path, form);
    // Stops at the first failed step with the server's message; otherwise an undefined id would
    // surface much later in an unrelated test.
    if (status >= 300) throw new Error(`${path}: ${body.message}`);
    return body.data;
  };
  const { supplier_id } = await made('/api/suppliers', { name: 'Molino', email: 'molino@shop.co' });
  const { payment_method_id } = await made('/api/payment-methods', { name: 'Vale', type: 'OTHER' });
  const registers = [{ name: 'Cajón', payment_method_ids: [payment_method_id] }];
  const { terminal_id } = await made('/api/pos-terminals', {
    ...{ location_id, terminal_name: 'Caja de atrás', registers },
  });
  // The session and the cycle come first, because the sale and the payment to the supplier below
  // are to be recorded in them.
  const { session } = await made(`${CASH}/sessions/open`, { terminal_id });
  const { cycle_id } = await made(`${CASH}/operational-cycles/open`, { terminal_id });
  const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
  const { sale } = await made(`${CASH}/sales`, {
    ...{ location_id, terminal_id, client_id, payment_method_id, total_amount: 1000, saleItems },
  });
  // This payment ties the supplier, the payment method, the cycle and Luz together in one row,
  // which the lists of movements must still be able to name.
  const payment = { amount: 300, category_code: 'supplier_payment', supplier_id, payment_method_id };
  await made(`${CASH}/fund-movements`, { ...payment, operational_cycle_id: cycle_id });
  await made('/api/quotations', { items: [{ product_id }] });
  await SupplierProduct.create({ company_id, supplier_id, product_id });
  // Closed while Luz can still sign requests, so that she also appears as the person who closed
  // the session.
  await made(`${CASH}/operational-cycles/${cycle_id}/close`, {});
  await made(`${CASH}/sessions/${session.session_id}/close`, {});
  const paths = {
    user: `/api/users/${luz.user.user_id}`,
    supplier: `/api/suppliers/${supplier_id}`,
    terminal: `/api/pos-terminals/${terminal_id}`,
    method: `/api/payment-methods/${payment_method_id}`,
  };
  // The owner deletes, since Luz is the first to go. Comparing pairs makes a failure name the path
  // that was refused.
  for (const path of Object.values(paths))
    expect([path, (await owner.delete(path)).status]).toEqual([path, 200]);
  const [{ role_id }] = (await owner.get('/api/roles?search=cashier')).body.data;
  // `terminal_id` replaces the one spread from the shop: from here on it means the deleted
  // terminal, and `counter` the one still in use. Moving the spread to the end would swap them
  // back.
  return {
    ...shop,
    counter: shop.terminal_id,
    role_id,
    luz,
    supplier_id,
    payment_method_id,
    terminal_id,
    session,
    cycle_id,
    sale,
    paths,
  };
}

/**
 * Awaited at the top level because the tables of `test.each` need the ids when the tests are
 * defined, which is before a `beforeAll` hook would run.
 */
const shop = await aShopWithPast();
const { owner } = shop;
const read = async (path: string) => (await owner.get(path)).body.data;

const LUZ = { full_name: 'Luz Marina' };
const VALE = { name: 'Vale' };
const SALE = {
  cashier: LUZ,
  terminal: { terminal_name: 'Caja de atrás' },
  payments: [{ paymentMethod: VALE }],
};

// The expected rows combine two rules. Rows of the past keep their names, while counts and links
// leave the deleted records out: the dashboard still names Luz as cashier but counts one user, one
// terminal and no supplier, and the purchases of the client give a terminal name with a null id.
// In the timeline the empty object stands for the session of the terminal still in use.
test.each([
  {
    source: 'a sale',
    path: `/api/pos-sales/${shop.sale.sale_id}`,
    shown: { ...SALE, is_terminal_gone: true },
  },
  { source: 'the list of sales', path: '/api/pos-sales', shown: [{ ...SALE, paymentMethod: VALE }] },
  {
    source: 'the purchases of a client',
    path: `/api/credit-accounts/history?client_id=${shop.client_id}`,
    shown: [{ terminal_id: null, terminal_name: 'Caja de atrás' }],
  },
  {
    source: 'a register session',
    path: `${CASH}/sessions/${shop.session.session_id}`,
    shown: {
      session: { terminal_name: 'Caja de atrás', closed_by_name: 'Luz Marina' },
      methods: [{ payment_method_name: 'Vale', sold_amount: 1000 }],
    },
  },
  {
    source: 'the list of register sessions',
    path: `${CASH}/sessions?terminal_id=${shop.terminal_id}`,
    shown: [{ terminal_name: 'Caja de atrás' }],
  },
  {
    source: 'the movements of the funds',
    path: `${CASH}/fund-movements?movement_type=OUT`,
    shown: [{ supplier_name: 'Molino', payment_method_name: 'Vale', created_by_name: 'Luz Marina' }],
  },
  {
    source: 'the movements of a cycle',
    path: `${CASH}/fund-movements?operational_cycle_id=${shop.cycle_id}&movement_type=OUT`,
    shown: [{ supplier_name: 'Molino' }],
  },
  {
    source: 'the movements at a terminal',
    path: `${CASH}/fund-movements?terminal_id=${shop.terminal_id}&movement_type=OUT`,
    shown: [{ supplier_name: 'Molino' }],
  },
  {
    source: 'the money by payment method',
    path: `${CASH}/dashboard/payment-methods`,
    shown: [{ payment_method_name: 'Vale', total_received: 1000 }],
  },
  {
    source: 'the dashboard',
    path: '/api/dashboard/admin/stats',
    shown: {
      ...{ totalUsers: 1, totalSuppliers: 0, totalTerminals: 1 },
      salesByPaymentMethod: [{ payment_method_name: 'Vale', payment_method_type: 'OTHER' }],
      salesByCashier: [{ cashier_name: 'Luz Marina' }],
      shiftTimeline: [{}, { user_name: 'Luz Marina' }],
    },
  },
  {
    source: 'the latest movements of stock',
    path: '/api/dashboard/recent-activities',
    shown: { recentStockMovements: [{ createdBy: 'Luz Marina' }] },
  },
  {
    source: 'the contribution of the suppliers',
    path: '/api/dashboard/supplier-contribution',
    shown: { contribution: [{ supplierName: 'Molino' }] },
  },
  { source: 'the quotations', path: '/api/quotations', shown: [{ createdBy: LUZ }] },
  {
    source: 'the activities',
    path: `/api/activities?user_id=${shop.luz.user.user_id}&limit=1`,
    shown: [{ user: LUZ }],
  },
])('names of deleted records still appear in $source', async ({ path, shown }) => {
  // For lists this compares the number of rows as well, so a row that is missing or doubled fails
  // even if the names are right.
  expect(await read(path)).toMatchObject(shown);
});

test('a cashier still sees the sessions of a deleted terminal at her location', async () => {
  const cashier = await aColleague(owner, 'cashier', { location_id: shop.location_id });
  const { body } = await cashier.get(`${CASH}/sessions`);
  // Sorted because the order of the sessions is not what is tested here.
  expect(body.data.map((session: { terminal_name: string }) => session.terminal_name).toSorted()).toEqual([
    'Caja 1',
    'Caja de atrás',
  ]);
  // Leaves the shared shop with the users it had before.
  await owner.delete(`/api/users/${cashier.user.user_id}`);
});

describe('a deleted record', () => {
  // `terminal_id`, `payment_method_id` and `supplier_id` belong to deleted records, whereas `cash`
  // is a method that still works.
  const { location_id, terminal_id, payment_method_id, supplier_id, luz, cash } = shop;
  const { user_id } = luz.user;
  const { session_id } = shop.session;

  test.each([
    { kind: 'user', lists: ['/api/users', `${CASH}/terminals/access?terminal_id=${shop.counter}`] },
    { kind: 'supplier', lists: ['/api/suppliers', '/api/suppliers/dropdown/all'] },
    { kind: 'terminal', lists: ['/api/pos-terminals', '/api/pos-terminals/dropdown/all'] },
    { kind: 'method', lists: ['/api/payment-methods', '/api/payment-methods/dropdown'] },
  ] as const)('is neither listed nor found: a $kind', async ({ kind, lists }) => {
    for (const list of lists) {
      // Searching the whole reply as text finds a name at any depth, whatever the fields are
      // called.
      const names = JSON.stringify(await read(list));
      expect(names).not.toMatch(/Luz Marina|Molino|Caja de atrás|Vale/);
    }
    const path = shop.paths[kind];
    // A second deletion is tried as well: it must be refused like reading and changing, and not
    // succeed again.
    const replies = [
      await owner.get(path),
      await owner.put(path, { name: 'Otro' }),
      await owner.delete(path),
    ];
    for (const { status } of replies) expect([403, 404]).toContain(status);
  });

  const payments = [{ payment_method_id, amount: 2000 }];
  const registers = [{ name: 'Cajón', payment_method_ids: [payment_method_id] }];
  // A movement without a deleted record in it. Each row below adds one, or puts the deleted method
  // in place of `cash`, so the message tells which record was refused. Naming the old session
  // leads to the terminal's message, because the session belongs to that terminal.
  const movement = { amount: 1, category_code: 'supplier_payment', payment_method_id: cash };
  const notActive = `El método de pago ${payment_method_id} no está activo o no pertenece a la compañía`;
  test.each([
    ['sell', '/api/pos-sales', aSale(shop, { cashier_id: user_id }), 'Cashier not found'],
    ['be sold at', '/api/pos-sales', aSale(shop, { terminal_id }), 'POS terminal not found'],
    [
      'be paid by',
      `${CASH}/sales`,
      aSale(shop, { payments }),
      `Payment method not found: ${payment_method_id}`,
    ],
    [
      'belong to a register',
      '/api/pos-terminals',
      { location_id, terminal_name: 'Otra', registers },
      notActive,
    ],
    ['open its register', `${CASH}/sessions/open`, { terminal_id }, NO_TERMINAL],
    ['open a cycle', `${CASH}/operational-cycles/open`, { terminal_id }, NO_TERMINAL],
    ['hold money', `${CASH}/fund-movements`, { ...movement, terminal_id }, NO_TERMINAL],
    ['hold it in an old session', `${CASH}/fund-movements`, { ...movement, session_id }, NO_TERMINAL],
    ['move money', `${CASH}/fund-movements`, { ...movement, payment_method_id }, NO_METHOD],
    ['get money', `${CASH}/fund-movements`, { ...movement, supplier_id }, NO_SUPPLIER],
    ['have a role', `/api/roles/${shop.role_id}/users/${user_id}`, {}, 'User not found'],
  ])('can no longer %s', async (_deed, path, form, message) => {
    expect((await owner.post(path, form)).body.message).toBe(message);
  });

  test('cannot sign in if it is a user, and frees the user name and the e-mail', async () => {
    // This uses the sign-in that Luz got before her deletion, which must stop working at once.
    expect((await luz.get('/api/auth/profile')).status).toBe(401);
    const credentials = { email: luz.email, password: luz.password };
    // Must be tried before the next line creates a colleague with the same e-mail, because from
    // then on these credentials are accepted.
    expect((await send('POST', '/api/auth/login', { body: credentials })).status).toBe(401);
    const again = await aColleague(owner, 'cashier', { username: 'luz', email: luz.email });
    // The same e-mail and password now have to lead to the new account. This relies on
    // `aColleague` giving both accounts the same password.
    expect((await signIn(luz.email, luz.password)).user.user_id).toBe(again.user.user_id);
    expect((await owner.delete(`/api/users/${again.user.user_id}`)).status).toBe(200);
  });
});

test.each([
  {
    path: '/api/users',
    form: { username: 'nadie', email: 'n@shop.co', full_name: 'Nadie', password: 'secret-1' },
  },
  { path: '/api/suppliers', form: { name: 'Nadie' } },
  { path: '/api/pos-terminals', form: { location_id: shop.location_id, terminal_name: 'Nadie' } },
  { path: '/api/payment-methods', form: { name: 'Nadie', type: 'CASH' } },
])('a record that no other record refers to is deleted completely from $path', async ({ path, form }) => {
  const { data } = (await owner.post(path, form)).body;
  const models: AnyModel[] = Object.values(modelRegistry);
  // Finds the model by the first field of the reply that ends in `_id`: `supplier_id`, for
  // example, leads to the model with that key. This depends on the record's own key coming before
  // references such as `location_id`. If no model has that key, `User` is taken.
  const model =
    models.find(({ key }) => key === Object.keys(data).find(name => name.endsWith('_id'))) ?? User;
  expect((await owner.delete(`${path}/${data[model.key]}`)).status).toBe(200);
  expect(await model.findByKey(data[model.key])).toBeUndefined();
});

test('every model whose rows must be kept for references can be marked as deleted', () => {
  const models: AnyModel[] = Object.values(modelRegistry);
  // Collects the targets of references with the rule `keep`; the empty array makes `flatMap` drop
  // the other columns.
  const kept = models.flatMap(({ definition }) =>
    Object.values(definition.columns).flatMap(({ details: { reference } }) =>
      reference?.rule === 'keep' ? reference.model : [],
    ),
  );
  const marked = models.filter(({ definition }) => definition.columns.deleted_at).map(({ name }) => name);
  // Sets, because several columns can refer to one model. Equality works both ways: a model kept
  // for references needs a `deleted_at` column, and a model with that column must be the target of
  // at least one such reference.
  expect(new Set(kept)).toEqual(new Set(marked));
});
