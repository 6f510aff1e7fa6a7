/*
 * Exercises the catalog API for categories, clients, suppliers and locations. The table `KINDS`
 * feeds one set of tests that runs for each kind; the tests after it cover special rules, such as
 * what blocks a deletion and what becomes of sales and quotations whose client is gone. `owner`
 * and `stranger` belong to two companies that are set up once and filled by several tests, so a
 * test that needs an exact list starts a new company. Some tests write straight through the models
 * or the database to get a state that requests alone would not give them.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { migrateRecords } from '../../server/migrations/index.ts';
import { User } from '../../server/model/access/user.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { Log } from '../../server/model/log.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { CatalogRecordService } from '../../server/services/catalog/catalogRecordService.ts';
import { aSale, createSale } from '../support/sales.ts';
import { anOwner, type Person, signIn } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

const contact = { contact_name: 'Ana', email: 'ana@finca.co', phone: '300', address: 'Calle 1' };
/**
 * `one` gives the key column, the entity type in the log and the start of the messages; `many`
 * gives the path and, in one test, the table name. `logged` names the fields of `more` that the
 * log of a creation repeats, and `choice` the columns that the select list returns after key and
 * name.
 */
const KINDS = [
  {
    one: 'category',
    many: 'categories',
    dropdown: 'dropdown',
    more: { description: 'Para el desayuno' },
    logged: ['description'],
    choice: ['description'],
    nameMissing: 'Company ID and category name are required',
  },
  {
    one: 'client',
    many: 'clients',
    more: contact,
    logged: ['contact_name', 'email'],
    choice: ['email', 'phone', 'created_at'],
    nameMissing: 'Company ID and client name are required',
  },
  {
    one: 'supplier',
    many: 'suppliers',
    more: contact,
    logged: ['contact_name', 'email'],
    choice: ['email', 'phone'],
    nameMissing: 'Supplier name is required',
  },
  {
    one: 'location',
    many: 'locations',
    more: { address: 'Calle 1', phone: '300' },
    logged: ['address', 'phone'],
    choice: ['address'],
    nameMissing: 'Location name is required',
  },
];

let owner: Person;
let stranger: Person;
// Hooks run after the test tables are built, so a table cannot read `owner` or `stranger`
// directly. Functions in a table take what they need as arguments instead.
beforeAll(async () => {
  owner = await anOwner({ company_name: 'Tienda Rosa' });
  stranger = await anOwner();
});

const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);
const pick = (record: Record<string, unknown>, names: string[]) =>
  Object.fromEntries(names.map(name => [name, record[name]]));

async function logOf(entity_type: string, entity_id: number) {
  // Filters by user, as other test files log records with the same keys.
  const where = { entity_type, entity_id, user_id: [owner, stranger].map(({ user }) => user.user_id) };
  const rows = await Log.findAll({ where, order: { log_id: 'asc' } });
  // A view is logged without a description, so null is passed through instead of being parsed.
  return rows.map(({ action, description }) => [action, description && JSON.parse(description)]);
}

describe.each(KINDS)('$many', ({ one, many, dropdown = 'dropdown/all', more, ...kind }) => {
  const path = `/api/${many}`;
  const key = `${one}_id`;
  // The order of the keys in `more` matters: the first one is cleared in the test below, so it has
  // to be a field that may be null.
  const [firstField = ''] = Object.keys(more);

  const add = async (person: Person, name: string): Promise<number> => {
    const { body } = await person.post(path, { name });
    return body.data[key];
  };

  test('a record can be created, read, changed and deleted, and each step is logged', async () => {
    const { company_id } = owner.user;
    const form = { name: 'La Espiga', ...more };
    // The body names the stranger's company, but the record must land in the company of the user
    // who is signed in.
    const made = await owner.post(path, { ...form, company_id: stranger.user.company_id });
    expect([made.status, made.body]).toEqual([
      201,
      {
        success: true,
        message: `${capitalized(one)} created successfully`,
        data: {
          ...form,
          [key]: expect.any(Number),
          company_id,
          created_at: expect.any(String),
          updated_at: expect.any(String),
        },
      },
    ]);
    const id = made.body.data[key];
    const company = { company_id, name: 'Tienda Rosa' };
    expect((await owner.get(`${path}/${id}`)).body.data).toEqual({ ...made.body.data, company });
    const changed = { ...form, [firstField]: null, company_id };
    // An explicit null clears a field, while a field that is not sent keeps its value, as the
    // empty update below shows. The company_id of 0 is ignored.
    expect((await owner.put(`${path}/${id}`, { [firstField]: null, company_id: 0 })).body.data).toMatchObject(
      changed,
    );
    expect((await owner.put(`${path}/${id}`, {})).body.data).toMatchObject(changed);
    expect((await owner.delete(`${path}/${id}`)).body).toEqual({
      success: true,
      message: `${capitalized(one)} deleted successfully`,
    });
    // An update logs the accepted fields that were sent, so company_id is absent and the empty
    // update leaves {}. The deletion logs the name, which can no longer be read from the record.
    expect(await logOf(one, id)).toEqual([
      ['create', { company_id, ...pick(form, ['name', ...kind.logged]) }],
      ['view', null],
      ['update', { [firstField]: null }],
      ['update', {}],
      ['delete', { name: 'La Espiga' }],
    ]);
  });

  test('the list can be searched, sorted and paged, and the select list has them all by name', async () => {
    const shop = await anOwner();
    expect((await shop.get(`${path}/${dropdown}`)).body.data).toEqual([]);
    // Awaited one by one, so that the order of creation is fixed: Beta, Alfa, Gama.
    for (const name of ['Beta', 'Alfa', 'Gama']) await add(shop, name);
    await add(stranger, 'Alfa');

    const namesOf = async (query: string) => {
      const { body } = await shop.get(`${path}?${query}`);
      return body.data.map(({ name }: { name: string }) => name);
    };
    // Without a sort the newest record comes first. An unknown column and direction fall back to
    // the same order instead of causing an error.
    expect(await namesOf('')).toEqual(['Gama', 'Alfa', 'Beta']);
    expect(await namesOf('sortBy=name&sortOrder=asc&limit=2')).toEqual(['Alfa', 'Beta']);
    expect(await namesOf('sortBy=password&sortOrder=up')).toEqual(['Gama', 'Alfa', 'Beta']);
    // The search ignores case, and the company_id in the query does not widen it: the stranger's
    // Alfa would be a second hit.
    expect(await namesOf(`search=ALF&company_id=${stranger.user.company_id}`)).toEqual(['Alfa']);

    const { body } = await shop.get(`${path}/${dropdown}`);
    expect(body.message).toBe(`${capitalized(many)} retrieved successfully`);
    expect(body.data.map(({ name }: { name: string }) => name)).toEqual(['Alfa', 'Beta', 'Gama']);
    expect(Object.keys(body.data[0])).toEqual([key, 'name', ...kind.choice]);
  });

  test('a record of another company is not found, and stays unchanged', async () => {
    const id = await add(stranger, 'Ajeno');
    const replies = [
      await owner.get(`${path}/${id}`),
      await owner.put(`${path}/${id}`, { name: 'Mío' }),
      await owner.delete(`${path}/${id}`),
    ];
    const missing = [404, { success: false, message: `${capitalized(one)} not found` }];
    // A foreign record gets the same reply as a missing one, so the reply does not reveal that the
    // key exists elsewhere.
    expect(replies.map(({ status, body }) => [status, body])).toEqual([missing, missing, missing]);
    expect((await stranger.get(`${path}/${id}`)).body.data.name).toBe('Ajeno');
    // The two entries are the stranger's own creation and the read just above; the refused
    // attempts of the owner add none.
    expect(await logOf(one, id)).toHaveLength(2);
  });

  test('a record needs a name', async () => {
    // On creation, a blank name counts as missing and gets the message of its kind. An update
    // reports a bad name as a failed validation instead.
    const { status, body } = await owner.post(path, { ...more, name: ' ' });
    expect([status, body.message]).toEqual([400, kind.nameMissing]);
    const id = await add(owner, 'Completo');
    for (const name of ['', null, 'x'.repeat(256)]) {
      const reply = await owner.put(`${path}/${id}`, { name });
      expect([reply.status, reply.body.message]).toEqual([
        400,
        expect.stringMatching(/^Validation failed: name/),
      ]);
    }
    expect((await owner.get(`${path}/${id}`)).body.data.name).toBe('Completo');
  });

  test('overlong texts are refused, but a stored record that has one can still be changed', async () => {
    const long = one === 'category' ? 'description' : 'address';
    const { status, body } = await owner.post(path, { name: 'Breve', [long]: 'x'.repeat(1001) });
    expect([status, body.message]).toEqual([400, expect.stringMatching(`^Validation failed: ${long}`)]);
    const id = await add(owner, 'Antiguo');
    // Goes around the API, which has just refused 1,001 characters, to store 5,000. The update
    // below sends the name alone, so the stored text must not be checked again.
    await db.run(`UPDATE ${many} SET ${long} = ? WHERE ${key} = ?`, ['x'.repeat(5000), id]);
    expect((await owner.put(`${path}/${id}`, { name: 'Nuevo' })).body.data).toMatchObject({
      name: 'Nuevo',
      [long]: 'x'.repeat(5000),
    });
  });
});

test('a search for "1" finds texts, and not all records that are active', async () => {
  // Built by hand with is_active among the fields. If the search compared that column too, "1"
  // would find both methods, though the name Caja 2 does not contain it.
  const service = new CatalogRecordService({
    one: 'payment_method',
    many: 'payment methods',
    model: PaymentMethod,
    fields: ['name', 'is_active'],
    choiceFields: [],
    nameMissing: '',
  });
  const { company_id } = (await anOwner()).user;
  for (const name of ['Caja 1', 'Caja 2']) await PaymentMethod.create({ company_id, name, type: 'CASH' });
  expect((await service.list(company_id, { search: '1' })).data).toMatchObject([{ name: 'Caja 1' }]);
});

test('the pagination of locations has the field names of both formats', async () => {
  const { body } = await stranger.get('/api/locations?limit=500');
  // Taken from the reply and not fixed, since other tests add locations to the stranger. The limit
  // of 500 is cut to 100.
  const total = body.data.length;
  expect(body.pagination).toEqual({
    currentPage: 1,
    itemsPerPage: 100,
    totalItems: total,
    totalPages: 1,
    page: 1,
    limit: 100,
    total,
  });
});

test('a supplier may have an empty e-mail, a client needs a valid one or none', async () => {
  const form = { name: 'Finca', email: '', contact_name: '' };
  // Empty optional texts are stored as null here, while the same form is refused for a client.
  expect((await owner.post('/api/suppliers', form)).body.data).toMatchObject({
    email: null,
    contact_name: null,
  });
  const client = await owner.post('/api/clients', form);
  expect([client.status, client.body.message]).toEqual([400, expect.stringMatching(/^Validation failed: /)]);
  for (const path of ['/api/clients', '/api/suppliers']) {
    const { status, body } = await owner.post(path, { name: 'Finca', email: 'ana@finca' });
    expect([status, body.message]).toEqual([400, 'Invalid email format']);
  }
});

test('a user without a company can neither read nor create records', async () => {
  const { email, password, user } = await anOwner();
  await User.update({ company_id: null }, { user_id: user.user_id });
  // Signs in anew, because the session from `anOwner` began when the user still had a company.
  const person = await signIn(email, password);
  const replies = [
    await person.get('/api/categories'),
    await person.get('/api/categories/dropdown'),
    await person.post('/api/categories', { name: 'Panes' }),
    await person.delete('/api/categories/1'),
    await person.get('/api/clients/dropdown/all'),
    await person.post('/api/suppliers', { name: 'Finca' }),
    await person.delete('/api/locations/1'),
  ];
  // The status depends on the kind: categories answer 400, or 404 for a deletion, while clients,
  // suppliers and locations answer 403.
  expect(replies.map(({ status, body }) => [status, body.message])).toEqual([
    [400, 'Company ID is required'],
    [400, 'Company ID is required'],
    [400, 'Company ID and category name are required'],
    [404, 'Category not found'],
    [403, 'Company context is required to manage clients'],
    [403, 'Company context is required to manage suppliers'],
    [403, 'Company context is required to manage locations'],
  ]);
});

interface Place {
  company_id: number;
  location_id: number;
}

test.each([
  {
    what: 'a terminal',
    fill: ({ location_id }: Place) => PosTerminal.create({ location_id, terminal_name: 'Caja' }),
  },
  {
    what: 'a sale',
    // Created through the model, so the location counts as used by a sale that has no items or
    // payments.
    fill: (place: Place) => PosSale.create({ ...place, invoice_number: 'POS-1', cashier_id: 1 }),
  },
])('a location that has $what cannot be deleted', async ({ fill }) => {
  const { company_id } = owner.user;
  const { location_id } = await Location.create({ company_id, name: 'Bodega' });
  await fill({ company_id, location_id });
  const { status, body } = await owner.delete(`/api/locations/${location_id}`);
  const message = 'A location that has terminals, stock or sales cannot be deleted';
  expect([status, body]).toEqual([409, { success: false, message }]);
  expect(await Location.findByKey(location_id)).toBeDefined();
});

test('a location can be deleted once it has no stock of existing products', async () => {
  // A stock of 0 does not block the deletion of the location, but half a unit does.
  const shop = await aShop({ products: [{ stock: 0 }, { stock: 0.5 }] });
  const remove = async () => (await shop.owner.delete(`/api/locations/${shop.location_id}`)).status;
  expect(await remove()).toBe(409);
  // Earlier versions deleted products that still had stock.
  await Product.destroy({ product_id: shop.products[1] });
  // The 0.5 no longer counts once the row of its product is gone, which leaves the product with a
  // stock of 0.
  expect(await remove()).toBe(200);
});

test('a client stays until every sale on credit was paid or cancelled', async () => {
  const shop = await aShop();
  const { owner, client_id } = shop;
  const credit = { client_id, payment_status: 'PENDING', status: 'PENDING' };
  const [first, second] = [await createSale(shop, credit), await createSale(shop, credit)];
  const remove = () => owner.delete(`/api/clients/${client_id}`);
  expect(await remove()).toMatchObject({
    status: 409,
    body: { success: false, message: 'A client who owes money cannot be deleted' },
  });
  await owner.put(`/api/pos-sales/${first.sale_id}`, {
    payment_status: 'PAID',
    status: 'COMPLETED',
    payments: [{ payment_method_id: shop.cash, amount: 2000 }],
  });
  // One of two debts is paid, and the other still blocks the deletion until the sale is cancelled
  // below.
  expect((await remove()).status).toBe(409);
  await owner.post(`/api/pos-sales/${second.sale_id}/cancel`);
  expect((await remove()).status).toBe(200);
});

test('a deleted client disappears from all lists, and old sales keep the name', async () => {
  const shop = await anOpenShop();
  const { owner, client_id, terminal_id, location_id } = shop;
  // This sale is not on credit, so neither it nor the quotation below keeps the client from being
  // deleted.
  const { sale_id } = await createSale(shop, { client_id });
  const items = [{ product_id: shop.products[0] }];
  const { quotation_id, is_client_gone } = (await owner.post('/api/quotations', { client_id, items })).body
    .data;
  expect(is_client_gone).toBe(false);
  expect((await owner.delete(`/api/clients/${client_id}`)).status).toBe(200);

  for (const list of ['/api/clients', '/api/clients/dropdown/all', '/api/credit-accounts'])
    expect([list, (await owner.get(list)).body.data]).toEqual([list, []]);
  const convert = (more: object = {}) =>
    owner.post(`/api/quotations/${quotation_id}/convert-to-sale`, { location_id, terminal_id, ...more });
  // Requests for the client itself treat it as missing and do not give its name, unlike the ones
  // further down.
  const replies = [
    await owner.get(`/api/clients/${client_id}`),
    await owner.put(`/api/clients/${client_id}`, { name: 'Otra' }),
    await owner.delete(`/api/clients/${client_id}`),
  ];
  for (const { body } of replies) expect(body.message).toBe('Client not found');
  // Requests that sell on credit or create a quotation name the deleted client in the message.
  const named = [
    await owner.post('/api/pos-sales', aSale(shop, { client_id })),
    await owner.put(`/api/pos-sales/${sale_id}`, { payment_status: 'PENDING', payments: [] }),
    await owner.post('/api/quotations', { client_id, items }),
    await convert(),
  ];
  for (const { body } of named) expect(body.message).toBe('Client not found: Doña Rosa');

  const shown = { client: { client_id, name: 'Doña Rosa' } };
  const read = async (path: string) => (await owner.get(path)).body.data;
  expect(await read(`/api/pos-sales/${sale_id}`)).toMatchObject(shown);
  // An edit that does not turn the sale into a debt is still accepted, although the client is
  // gone.
  expect((await owner.put(`/api/pos-sales/${sale_id}`, { notes: 'x' })).body.data).toMatchObject(shown);
  expect(await read('/api/quotations')).toMatchObject([shown]);
  expect(await read(`/api/quotations/${quotation_id}`)).toMatchObject({ ...shown, is_client_gone: true });
  // Taking the client off the quotation clears the flag, and the conversion that was refused above
  // goes through.
  const other = await owner.put(`/api/quotations/${quotation_id}`, { client_id: null });
  expect(other.body.data).toMatchObject({ client: null, is_client_gone: false });
  expect((await convert()).status).toBe(200);
});

test('deleting a client without sales removes the row, and a client whose row an earlier version removed is shown by number', async () => {
  const shop = await aShop();
  const { owner, client_id } = shop;
  const { sale_id } = await createSale(shop, { client_id });
  const { body } = await owner.post('/api/clients', { name: 'Nadie' });
  // This client has no sales, so the row is removed for good instead of being kept and marked.
  await owner.delete(`/api/clients/${body.data.client_id}`);
  // Removes the row without the API, so that the sale points to a client that does not exist.
  await Client.destroy({ client_id });
  await migrateRecords(new Set(['clients.deleted_at']));
  // The client without sales is gone, while the migration has put back a row under the key that
  // the sale still uses. The old name is lost, so the new one is made from the number. The row
  // counts as deleted, which is why the list of clients stays empty below.
  expect(await Client.findAll({ where: { company_id: shop.company_id } })).toMatchObject([{ client_id }]);
  const sale = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  expect(sale.client).toMatchObject({ name: `Cliente #${client_id}` });
  expect((await owner.get('/api/clients')).body.data).toEqual([]);
});

test('the products of a deleted category have none, and can be saved again', async () => {
  const { owner, products } = await aShop();
  const { body } = await owner.post('/api/categories', { name: 'Granos' });
  const path = `/api/products/${products[0]}`;
  await owner.put(path, { category_id: body.data.category_id });
  await owner.delete(`/api/categories/${body.data.category_id}`);
  const product = (await owner.get(path)).body.data;
  expect(product).toMatchObject({ category_id: null, category: null });
  // Sends the product back just as it was read, so the API has to accept its own output, including
  // the null category.
  expect((await owner.put(path, product)).status).toBe(200);
});
