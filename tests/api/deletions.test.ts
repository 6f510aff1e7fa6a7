/*
 * Exercises the deletion of shop records through the HTTP API and compares each reply with what is
 * left in the database. A table of model pairs drives a race between a request that refers to a
 * record and the request that deletes it. The later tests follow single records: what lists and
 * history show after a location is gone, when a terminal may go, and what happens to goods that
 * come back for a deleted product. Nearly all of them build their own shop with aShop, act as its
 * owner, and read results through the API or directly from the models.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import type { AnyModel } from '../../server/lib/model/model.ts';
import { migrateRecords } from '../../server/migrations/index.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { OperationalCycle } from '../../server/model/cash/operationalCycle.ts';
import { Category } from '../../server/model/catalog/category.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { StockMovement } from '../../server/model/catalog/stockMovement.ts';
import { Supplier } from '../../server/model/catalog/supplier.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosSaleItem } from '../../server/model/sales/posSaleItem.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { Quotation } from '../../server/model/sales/quotation.ts';
import { QuotationItem } from '../../server/model/sales/quotationItem.ts';
import { findTableScans } from '../support/findTableScans.ts';
import { aSale, createCreditSale, createSale } from '../support/sales.ts';
import { aColleague, type Reply } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

const CASH = '/api/pos-cash';
/**
 * Body fields of an incoming movement of five units. Callers add the product and the location, and
 * in the location test the same five units have to leave again before the location can be deleted.
 */
const entry = { quantity: 5, movement_type: 'IN', reference_type: 'ORDER_PURCHASE' };

interface Use {
  /** Model of the record that is deleted. */
  model: AnyModel;
  /**
   * Segment after /api/, used both to create the record and, followed by its key, to delete it.
   */
  path: string;
  /**
   * Gives fields for the creating request beyond the generated name. They are spread after that
   * name, so they could also replace it.
   */
  form?: (shop: Shop) => object;
  /** Model of the records that refer to it and are created at the same moment. */
  naming: AnyModel;
  /**
   * Sends the request that refers to the new record, whose primary key is `key`. The caller starts
   * it together with the deletion, so it must not wait for anything else first.
   */
  use(shop: Shop, key: number): Promise<Reply>;
}

/**
 * The location id is part of the username and the email, so the users made in the twelve rounds
 * differ from each other.
 */
const newCashier = (location_id: number) => ({
  username: `luz${location_id}`,
  email: `luz${location_id}@shop.co`,
  full_name: 'Luz Marina',
  password: 'secret-1',
  role: 'cashier',
  location_id,
});

const ofLocation = { model: Location, path: 'locations' };
const ofProduct = { model: Product, path: 'products' };
/**
 * The race creates products without any receipt of goods, so the row that sells two units makes
 * its product a service, which holds no stock.
 */
const ofService = { ...ofProduct, form: () => ({ item_type: 'service' }) };
const ofCategory = { model: Category, path: 'categories' };
const ofClient = { model: Client, path: 'clients' };

// Each row pairs a deleted model with one that refers to it. A model such as Location appears
// several times, once for each kind of reference that a deletion could break.
test.each<Use>([
  {
    ...ofLocation,
    naming: PosTerminal,
    use: ({ owner }, location_id) =>
      owner.post('/api/pos-terminals', { location_id, terminal_name: 'Caja 1' }),
  },
  {
    ...ofLocation,
    naming: StockMovement,
    use: ({ owner, products }, location_id) =>
      owner.post('/api/stockMovements', { ...entry, location_id, product_id: products[0] }),
  },
  {
    ...ofLocation,
    naming: UserRole,
    use: ({ owner }, location_id) => owner.post('/api/users', newCashier(location_id)),
  },
  {
    ...ofProduct,
    naming: StockMovement,
    use: ({ owner, location_id }, product_id) =>
      owner.post('/api/stockMovements', { ...entry, location_id, product_id }),
  },
  {
    ...ofService,
    naming: PosSaleItem,
    use: (shop, product_id) =>
      shop.owner.post(
        '/api/pos-sales',
        aSale(shop, { saleItems: [{ product_id, quantity: 2, unit_price: 1000 }] }),
      ),
  },
  {
    ...ofProduct,
    naming: QuotationItem,
    use: ({ owner }, product_id) => owner.post('/api/quotations', { items: [{ product_id }] }),
  },
  {
    ...ofCategory,
    naming: Product,
    use: ({ owner }, category_id) => owner.post('/api/products', { name: 'Arroz', category_id }),
  },
  {
    ...ofClient,
    naming: PosSale,
    use: (shop, client_id) => shop.owner.post('/api/pos-sales', aSale(shop, { client_id })),
  },
  {
    ...ofClient,
    naming: Quotation,
    // The quoted product belongs to the shop and stays, so the client is the only record at stake
    // in this row.
    use: ({ owner, products }, client_id) =>
      owner.post('/api/quotations', { client_id, items: [{ product_id: products[0] }] }),
  },
  {
    model: PosTerminal,
    path: 'pos-terminals',
    form: ({ location_id }) => ({ location_id, terminal_name: 'Caja 1' }),
    naming: OperationalCycle,
    use: ({ owner }, terminal_id) => owner.post(`${CASH}/operational-cycles/open`, { terminal_id }),
  },
])('$naming.name: deleting a record while a request uses it breaks no reference ($path)', async row => {
  const { model, path, form, naming, use } = row;
  const shop = await aShop({ products: [{ stock: 1000 }] });
  // Which request gets ahead depends on timing, so one round proves little. Twelve rounds with a
  // new record each give both orders a chance.
  for (let round = 1; round <= 12; round += 1) {
    const made = await shop.owner.post(`/api/${path}`, { name: `${path} ${round}`, ...form?.(shop) });
    // `model.key` is the name of the key column. The same name is read from the response here and
    // used below to filter the referring table, so both models must share it.
    const key = made.body.data[model.key];
    // Both requests are started before either is awaited, which lets their work on the server
    // overlap.
    const replies = await Promise.all([use(shop, key), shop.owner.delete(`/api/${path}/${key}`)]);
    const isNamed = (await naming.count({ [model.key]: key })) > 0;
    const isThere = (await model.findByKey(key)) !== undefined;
    const statuses = replies.map(reply => reply.status);
    // The only forbidden end is a reference to a record that can no longer be found. The statuses
    // stand on both sides, so they cannot cause a failure themselves but are printed next to
    // `isHalf` when it is true.
    expect({ statuses, isHalf: isNamed && !isThere }).toEqual({ statuses, isHalf: false });
    // At least one of the two requests has to succeed. Replies of 201 and 409 give a minimum of
    // 201 and pass, while 404 and 409 would mean that the requests blocked each other.
    expect(Math.min(...statuses)).toBeLessThan(300);
  }
});

test.runIf(db.dialect === 'sqlite')('deleting a record scans no table of all companies', async () => {
  const { owner, location_id } = await aShop();
  // Creates a record and returns its path without the /api/ prefix, such as `products/5`, ready
  // for the deletion below.
  const made = async (path: string, model: AnyModel, form: object) =>
    `${path}/${(await owner.post(`/api/${path}`, { name: 'New', ...form })).body.data[model.key]}`;
  const cashier = await aColleague(owner, 'cashier');
  const paths = [
    await made('products', Product, {}),
    `users/${cashier.user.user_id}`,
    await made('clients', Client, {}),
    await made('suppliers', Supplier, {}),
    await made('locations', Location, {}),
    await made('payment-methods', PaymentMethod, { type: 'CARD' }),
    await made('pos-terminals', PosTerminal, { location_id, terminal_name: 'Caja 1' }),
  ];
  // The spy starts only after all records exist, so the collected statements come from the
  // deletions and not from the preparation.
  const reads = vi.spyOn(db, 'selectArrays');
  // Deletions run one by one in the order of the list. The path is compared along with the status,
  // so a failure names the record that was refused.
  for (const path of paths) expect([path, (await owner.delete(`/api/${path}`)).status]).toEqual([path, 200]);
  // The first argument of each recorded call is the SQL text. The texts are copied out before the
  // spy is removed and the search for scans begins.
  const statements = reads.mock.calls.map(([sql]) => sql);
  reads.mockRestore();
  expect(await findTableScans(statements)).toEqual([]);
});

test('a deleted location disappears from all lists, and its stock movements stay visible', async () => {
  const shop = await aShop({ products: [{}] });
  const { owner, products } = shop;
  const location_id = (await owner.post('/api/locations', { name: 'Bodega' })).body.data.location_id;
  const place = { product_id: products[0], location_id };
  // The expiration date lies in the past, so that the location has a reason to appear among the
  // expiring stock before it is deleted.
  await owner.post('/api/stockMovements', { ...place, ...entry, expiration_date: '2020-01-01' });
  // One of the five units is reserved, which gives the list of reserved quantities a row that
  // names this location.
  const reserved_quantities = [{ ...place, quantity: 1 }];
  await owner.put('/api/reserved-quantities', { reserved_quantities });
  const remove = async () => (await owner.delete(`/api/locations/${location_id}`)).status;
  // Five units are still at the location, so the deletion is refused as a conflict.
  expect(await remove()).toBe(409);
  const theft = { movement_type: 'OUT', reference_type: 'ADJUSTMENT', description: 'Robo' };
  // Taking out five of five units leaves zero, and the same deletion is now accepted. The quantity
  // has to be given here because `theft` has none.
  await owner.post('/api/stockMovements', { ...place, ...theft, quantity: 5 });
  expect(await remove()).toBe(200);

  const lists = [
    '/api/locations',
    '/api/locations/dropdown/all',
    '/api/reserved-quantities?include_all=true',
    '/api/stockMovements/expiring',
    '/api/reports/stock-summary?company_id=1',
    '/api/reports/critical-stock-levels?company_id=1',
    '/api/reports/zero-quantity-alerts?company_id=1',
  ];
  for (const list of lists) {
    const { status, body } = await owner.get(list);
    // Searching the whole response as text finds the name at any depth, so one check fits lists of
    // different shapes.
    expect([list, status, JSON.stringify(body).includes('Bodega')]).toEqual([list, 200, false]);
  }
  // Only the location that came with the shop is counted.
  expect((await owner.get('/api/dashboard/admin/stats')).body.data).toMatchObject({ totalLocations: 1 });
  // These requests name the deleted location directly, and each has to be answered as if it did
  // not exist.
  const uses = [
    await owner.get(`/api/locations/${location_id}`),
    await owner.put(`/api/locations/${location_id}`, { name: 'Otra' }),
    await owner.post('/api/stockMovements', { ...place, ...entry }),
    await owner.post('/api/pos-sales', aSale(shop, { location_id })),
    await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Caja 1' }),
  ];
  for (const { body } of uses) expect(body.message).toMatch(/not found|does not exist/);

  const location = { location_id, name: 'Bodega' };
  // The newest movement comes first. An array in toMatchObject must also have the same length, so
  // exactly these two movements are expected, both still with the old name.
  const history = [
    { description: 'Robo', location },
    { quantity: 5, location },
  ];
  // The filter by the id of the deleted location must find the same history as the unfiltered
  // list.
  for (const query of ['', `?location_id=${location_id}`])
    expect((await owner.get(`/api/stockMovements${query}`)).body.data).toMatchObject(history);
});

test('after the update, movements of a location that an earlier version deleted are listed, and its stock is not', async () => {
  const { owner, products, company_id } = await aShop();
  const { location_id } = await Location.create({ company_id, name: 'Bodega' });
  await owner.post('/api/stockMovements', { product_id: products[0], location_id, ...entry });
  // Removes the row through the model instead of the API, which leaves a movement that points to a
  // location that is gone.
  await Location.destroy({ location_id });
  // The set holds the names of the columns for which the migration does its work on existing
  // records.
  await migrateRecords(new Set(['locations.deleted_at', 'users.deleted_at']));
  // The old name was lost with the row, so the movement is expected to show one made from the id.
  const location = { location_id, name: `Ubicación #${location_id}` };
  expect((await owner.get('/api/stockMovements')).body.data).toMatchObject([{ location }]);
  expect((await owner.get('/api/locations')).body.data).toHaveLength(1);
  const report = await owner.get(`/api/reports/critical-stock-levels?company_id=${company_id}`);
  // A single entry is expected, for the shop's own location. The five units at the lost location
  // must not show up in the report.
  expect(report.body.data).toMatchObject([{ location: { name: 'Counter' } }]);
});

test('a terminal can be deleted only after its cash cycle has ended, and the cash movements stay', async () => {
  const { owner, location_id, cash } = await aShop();
  const { body } = await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Caja 1' });
  const { terminal_id } = body.data;
  const opened = await owner.post(`${CASH}/operational-cycles/open`, { terminal_id });
  const operational_cycle_id = opened.body.data.cycle_id;
  const rent = { category_code: 'rent', amount: 300, payment_method_id: cash, operational_cycle_id };
  // The movement has to be accepted here, otherwise the last check of this test would have nothing
  // to find.
  expect((await owner.post(`${CASH}/fund-movements`, rent)).status).toBe(201);
  const remove = () => owner.delete(`/api/pos-terminals/${terminal_id}`);
  // The cycle is still open, so the terminal cannot go yet. The very same request succeeds once
  // the cycle is closed.
  expect(await remove()).toMatchObject({
    status: 409,
    body: { message: expect.stringContaining('tiene un ciclo administrativo abierto') },
  });
  await owner.post(`${CASH}/operational-cycles/${operational_cycle_id}/close`);
  expect((await remove()).status).toBe(200);
  expect((await owner.get(`${CASH}/fund-movements`)).body.data).toMatchObject([{ amount: 300 }]);
});

/**
 * Content for a sale of one unit. Put in place of the old sale of two units, it returns 2 - 1 = 1
 * unit to stock.
 */
const one = ({ products, cash }: Shop) => ({
  saleItems: [{ product_id: products[0], quantity: 1, unit_price: 1000 }],
  payments: [{ payment_method_id: cash, amount: 1000 }],
});

/** The old sale holds two units, which were the whole stock. */
test.each([
  {
    how: 'cancelled',
    change: (shop: Shop, sale: string) => shop.owner.post(`${sale}/cancel`),
    back: 2,
  },
  { how: 'deleted', change: (shop: Shop, sale: string) => shop.owner.delete(sale), back: 2 },
  { how: 'lowered', change: (shop: Shop, sale: string) => shop.owner.put(sale, one(shop)), back: 1 },
  {
    how: 'given a note',
    // The note leaves the items as they were, so nothing returns and the product stays out of the
    // list.
    change: (shop: Shop, sale: string) => shop.owner.put(sale, { notes: 'x' }),
    back: 0,
  },
])('when an old sale is $how, $back units of its deleted product return to stock', async row => {
  const { how, change, back } = row;
  // Sells the stock, applies `since` to the product, then changes the sale and reports the effect.
  // The order matters, because the product must already be deleted or converted when the sale
  // changes.
  const whenSold = async (since: (path: string, shop: Shop) => Promise<Reply>) => {
    const shop = await aShop({ products: [{ stock: 2 }] });
    const { sale_id } = await (how === 'deleted' ? createCreditSale(shop) : createSale(shop));
    const [product_id = 0] = shop.products;
    expect((await since(`/api/products/${product_id}`, shop)).status).toBe(200);
    // Counted after `since` has run, so movements written by that step are not taken for effects
    // of the change to the sale.
    const movements = await StockMovement.count({ product_id });
    expect((await change(shop, `/api/pos-sales/${sale_id}`)).status).toBe(200);
    const offered = (await shop.owner.get('/api/products')).body.data.length;
    const moved = (await StockMovement.count({ product_id })) - movements;
    return { stock: await shop.stockOf(product_id), offered, hasMoved: moved > 0 };
  };
  const deleted = await whenSold((path, { owner }) => owner.delete(path));
  // A deleted product is offered again only if units came back. New movements are expected in all
  // four rows, even for the note, where the stock ends at zero.
  expect(deleted).toEqual({ stock: back, offered: back > 0 ? 1 : 0, hasMoved: true });
  // A product that has become a service keeps no stock, so changing its old sale moves nothing,
  // and it stays in the list throughout.
  const service = await whenSold((path, { owner }) => owner.put(path, { item_type: 'service' }));
  expect(service).toEqual({ stock: 0, offered: 1, hasMoved: false });
});

test('goods that are returned while their product is deleted can still be sold', async () => {
  // Twelve products give twelve independent races within one shop, each starting from two units.
  const shop = await aShop({ products: Array.from({ length: 12 }, () => ({ stock: 2 })) });
  for (const product_id of shop.products) {
    const saleItems = [{ product_id, quantity: 2, unit_price: 1000 }];
    const { sale_id } = await createSale(shop, { saleItems });
    // The replies are not checked because either order is allowed. What counts is the common end:
    // the product can be read and has its two units.
    await Promise.all([
      shop.owner.post(`/api/pos-sales/${sale_id}/cancel`),
      shop.owner.delete(`/api/products/${product_id}`),
    ]);
    expect((await shop.owner.get(`/api/products/${product_id}`)).status).toBe(200);
    expect(await shop.stockOf(product_id)).toBe(2);
  }
});
