import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Inventory } from '../../server/model/inventory.ts';
import { Location } from '../../server/model/location.ts';
import { Log } from '../../server/model/log.ts';
import { PosSale } from '../../server/model/posSale.ts';
import { PosTerminal } from '../../server/model/posTerminal.ts';
import { ProductPresentation } from '../../server/model/productPresentation.ts';
import { StockMovement } from '../../server/model/stockMovement.ts';
import { replaceGrants } from '../../server/services/resourceAccessGrantService.ts';
import { aColleague, type Person } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

const stranger = await aShop();

/** A sale of the shop's first product: two at 1,000, paid in cash. `more` adds to the request or replaces parts. */
const aSale = (shop: Shop, more: object = {}) => ({
  location_id: shop.location_id,
  payments: [{ payment_method_id: shop.cash, amount: 2000 }],
  saleItems: [{ product_id: shop.products[0], quantity: 2, unit_price: 1000 }],
  ...more,
});

async function sold(shop: Shop, more?: object) {
  const { status, body } = await shop.owner.post('/api/pos-sales', aSale(shop, more));
  if (status !== 201) throw new Error(`The sale was refused: ${body.message}`);
  return body.data;
}

const onCredit = (shop: Shop) => sold(shop, { payment_status: 'PENDING' });

const movementsOf = async ({ sale_id }: { sale_id: number }) => {
  const rows = await StockMovement.findAll({
    where: { reference_id: sale_id },
    order: { movement_id: 'asc' },
  });
  return rows.map(row => `${row.movement_type} ${row.quantity}`).join(', ');
};

const aPresentation = (shop: Shop, details: object) =>
  ProductPresentation.create({
    company_id: shop.company_id,
    product_id: shop.products[0] as number,
    name: 'Caja',
    ...details,
  });

test('a sale is stored with its lines and payments, takes its stock and is served whole', async () => {
  const shop = await aShop({ products: [{ name: 'Arroz', stock: 5 }] });
  const [product_id] = shop.products;
  const { status, body } = await shop.owner.post(
    '/api/pos-sales',
    aSale(shop, {
      client_id: shop.client_id,
      sale_date: '2026-03-10',
      discount: 100,
      tax: 50,
      payments: [
        { payment_method_id: shop.card, amount: 1500 },
        { payment_method_id: shop.cash, amount: 450 },
      ],
      saleItems: [{ product_id, quantity: 2, unit_price: 1000, discount: 20, tax: 20 }],
    }),
  );
  expect(status).toBe(201);
  expect(body).toMatchObject({ success: true, message: 'POS sale created successfully' });
  expect(body.data).toMatchObject({
    invoice_number: expect.stringMatching(/^POS-\d{8}-\d{4,}$/),
    sale_date: '2026-03-10 00:00:00',
    subtotal: 2000,
    discount: 120,
    tax: 70,
    total_amount: 1950,
    payment_method_id: shop.card,
    payment_status: 'PAID',
    status: 'COMPLETED',
    company: { company_id: shop.company_id },
    location: { name: 'Counter' },
    terminal: null,
    client: { name: 'Doña Rosa' },
    cashier: { user_id: shop.owner.user.user_id },
    saleItems: [
      { quantity: 2, line_total: 2000, cost_price: 600, product: { name: 'Arroz' }, presentation: null },
    ],
    payments: [
      { amount: 1500, paymentMethod: { name: 'Tarjeta', type: 'CARD' } },
      { amount: 450, paymentMethod: { name: 'Efectivo' } },
    ],
  });
  expect(await shop.stockOf(product_id as number)).toBe(3);
  const movement = await StockMovement.findOne({ where: { reference_id: body.data.sale_id } });
  expect(movement).toMatchObject({ movement_type: 'OUT', reference_type: 'POS_SALE', quantity: 2 });
  const { body: read } = await shop.owner.get(`/api/pos-sales/${body.data.sale_id}abc`);
  expect(read.data).toEqual(body.data);
});

test('a refused sale tells why and changes nothing', async () => {
  const shop = await aShop({ products: [{ name: 'Arroz', stock: 3 }] });
  const [product_id] = shop.products;
  const line = { product_id, quantity: 2, unit_price: 1000 };
  const box = await aPresentation(shop, { allows_decimal_quantity: false, quantity_step: 2 });
  const { presentation_id } = box;
  const terminal = await PosTerminal.create({ location_id: stranger.location_id, terminal_name: 'Caja' });
  const refusals: [change: object, status: number, message: string][] = [
    [{ location_id: '' }, 400, 'Location ID is required'],
    [{ location_id: 'here' }, 400, 'Invalid location provided for sale'],
    [{ location_id: stranger.location_id }, 400, 'Location not found'],
    [{ terminal_id: terminal.terminal_id }, 400, 'POS terminal not found'],
    [{ client_id: stranger.client_id }, 400, 'Client not found'],
    [{ cashier_id: stranger.owner.user.user_id }, 400, 'Cashier not found'],
    [{ payments: [] }, 400, 'Payment information is required'],
    [{ payment_status: 'PENDING', payments: [] }, 400, 'Payment information is required'],
    [{ payment_status: 'paid' }, 400, 'Invalid payment status. Must be PAID or PENDING'],
    [{ status: 'DONE' }, 400, 'Invalid status. Must be COMPLETED or CANCELLED or PENDING'],
    [{ saleItems: [] }, 400, 'At least one sale item is required'],
    [{ saleItems: [null] }, 400, 'Product ID is required for all sale items'],
    [{ saleItems: [{ ...line, quantity: -1 }] }, 400, 'Quantity must be greater than 0 for all sale items'],
    [
      { saleItems: [{ ...line, unit_price: 'x' }] },
      400,
      'Unit price must be 0 or greater for all sale items',
    ],
    [
      { saleItems: [{ ...line, product_id: stranger.products[0] }] },
      500,
      `Product not found: ${stranger.products[0]}`,
    ],
    [{ saleItems: [{ ...line, presentation_id: 999 }] }, 500, 'Presentation not found for product: 999'],
    [
      { saleItems: [{ ...line, presentation_id, quantity: 1.5 }] },
      500,
      'Presentation "Caja" only allows whole quantities',
    ],
    [
      { saleItems: [{ ...line, presentation_id, quantity: 3 }] },
      500,
      'Quantity for "Caja" must use increments of 2',
    ],
    [{ saleItems: [{ ...line, quantity: 4 }] }, 400, 'Insufficient stock for Arroz. Available quantity: 3'],
    [
      { saleItems: [line, line], payment_status: 'PENDING' },
      400,
      `Insufficient stock for product ${product_id}`,
    ],
    [{ payments: [{ payment_method_id: shop.cash }] }, 400, 'Payment amount must be greater than 0'],
    [
      { payments: [{ payment_method_id: 'x', amount: 2000 }] },
      400,
      'Valid payment method ID is required for all payments',
    ],
    [
      { payments: [{ payment_method_id: stranger.cash, amount: 2000 }] },
      500,
      `Payment method not found: ${stranger.cash}`,
    ],
    [{ payments: [], payment_method_id: shop.cash }, 400, 'Payment amount must be greater than 0'],
    [
      { payments: [{ payment_method_id: shop.cash, amount: 1999.98 }] },
      400,
      'Payments total must match sale total',
    ],
    [{ discount: 5000, payment_status: 'PENDING' }, 500, 'Internal server error while creating POS sale'],
  ];
  for (const [change, status, message] of refusals) {
    const reply = await shop.owner.post('/api/pos-sales', aSale(shop, change));
    expect({ change, status: reply.status, message: reply.body.message }).toEqual({
      change,
      status,
      message,
    });
  }
  expect(await PosSale.count({ company_id: shop.company_id })).toBe(0);
  expect(await shop.stockOf(product_id as number)).toBe(3);
  expect(await StockMovement.count({ product_id })).toBe(0);
});

test.each([
  { sold: 'two boxes of twelve', equivalence: 12, quantity: 2, left: 6 },
  { sold: 'three quarters of a kilogram', equivalence: 1, step: 0.25, quantity: 0.75, left: 29.25 },
  { sold: 'a third of a box', equivalence: 12, quantity: 0.333333, left: 26.000004 },
])('$sold leave $left in stock, and all of it comes back when the sale is cancelled', async line => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const product_id = shop.products[0] as number;
  const { presentation_id } = await aPresentation(shop, {
    equivalence_units: line.equivalence,
    quantity_step: line.step ?? null,
  });
  const sale = await sold(shop, {
    payment_status: 'PENDING',
    saleItems: [{ product_id, presentation_id, quantity: line.quantity, unit_price: 100 }],
  });
  expect(await shop.stockOf(product_id)).toBe(line.left);
  await ProductPresentation.update({ equivalence_units: 50 }, { presentation_id });
  expect((await shop.owner.post(`/api/pos-sales/${sale.sale_id}/cancel`)).status).toBe(200);
  expect(await shop.stockOf(product_id)).toBe(30);
});

test('the last tenth of three can be sold, and three shares of a price make the whole price', async () => {
  const shop = await aShop({ products: [{ stock: 0.3 }] });
  const product_id = shop.products[0] as number;
  for (let time = 0; time < 3; time += 1) {
    const saleItems = [{ product_id, quantity: 0.1, unit_price: 1000 }];
    await sold(shop, { saleItems, payments: [{ payment_method_id: shop.cash, amount: 100 }] });
  }
  expect(await shop.stockOf(product_id)).toBe(0);
  await Inventory.update({ quantity: 10 }, { product_id });
  const third = { product_id, quantity: 0.333333, unit_price: 10 };
  const sale = await sold(shop, {
    saleItems: [third, third, third],
    payments: [{ payment_method_id: shop.cash, amount: 10 }],
  });
  expect(sale).toMatchObject({ total_amount: 10, saleItems: [{ line_total: 3.33 }, {}, {}] });
});

test('a line without a presentation takes stock, whatever equivalence the request claims', async () => {
  const shop = await aShop({ products: [{ stock: 5 }] });
  const product_id = shop.products[0] as number;
  const line = { product_id, quantity: 2, unit_price: 1000, presentation_equivalence_units: -3 };
  await sold(shop, { saleItems: [line] });
  expect(await shop.stockOf(product_id)).toBe(3);
});

test('the sales of a day are numbered together for all companies, also after the 9999th', async () => {
  const shop = await aShop({ products: [{ stock: 100 }] });
  const numberOf = (sale: { invoice_number: string }) => Number(sale.invoice_number.split('-')[2]);
  const first = await sold(shop);
  expect(numberOf(await sold(stranger))).toBe(numberOf(first) + 1);
  const series = first.invoice_number.slice(0, 12);
  await db.run('UPDATE document_numbers SET last_number = 9998 WHERE series = ?', [series]);
  const sales = await Promise.all(Array.from({ length: 4 }, () => sold(shop)));
  expect(sales.map(numberOf).sort((a, b) => a - b)).toEqual([9999, 10_000, 10_001, 10_002]);
});

test('of many who want the last pieces at once, as many get them as there are', async () => {
  const shop = await aShop({ products: [{ stock: 10 }, { stock: 10 }] });
  const [rice, beans] = shop.products as [number, number];
  const replies = await Promise.all(
    Array.from({ length: 8 }, (_, index) => {
      const lines = [rice, beans].map(product_id => ({ product_id, quantity: 2, unit_price: 500 }));
      return shop.owner.post(
        '/api/pos-sales',
        aSale(shop, { saleItems: index % 2 ? lines : lines.reverse() }),
      );
    }),
  );
  expect(replies.map(reply => reply.status).sort()).toEqual([201, 201, 201, 201, 201, 400, 400, 400]);
  expect([await shop.stockOf(rice), await shop.stockOf(beans)]).toEqual([0, 0]);
});

test('a request that comes again sells once', async () => {
  const shop = await aShop();
  const form = aSale(shop, { request_id: 'lost-reply' });
  const [first, again] = await Promise.all([1, 2].map(() => shop.owner.post('/api/pos-sales', form)));
  expect(first?.status).toBe(201);
  expect(again).toMatchObject({ status: 201, body: first?.body });
  expect(await shop.stockOf(shop.products[0] as number)).toBe(8);
  const other = await shop.owner.post('/api/pos-sales', { ...form, notes: 'another one' });
  expect(other.status).toBe(409);
});

test('the list pages through the sales of the company, the newest first, and finds them by what they are', async () => {
  const shop = await aShop({ products: [{ stock: 100 }] });
  const march = await sold(shop, { sale_date: '2026-03-10 23:59:59', client_id: shop.client_id });
  const april = await sold(shop, { sale_date: '2026-04-01 10:00:00' });
  const credit = await onCredit(shop);
  const found = async (query: string) => {
    const { body } = await shop.owner.get(`/api/pos-sales?${query}`);
    return body.data.map((sale: { sale_id: number }) => sale.sale_id);
  };
  const all = [credit, april, march].map(sale => sale.sale_id);
  expect(await found('')).toEqual(all);
  expect(await found('limit=2&page=2')).toEqual([march.sale_id]);
  expect(await found('from_date=2026-03-10&to_date=2026-03-10')).toEqual([march.sale_id]);
  expect(await found('payment_status=PENDING&status=PENDING')).toEqual([credit.sale_id]);
  expect(await found(`client_id=${shop.client_id}&terminal_id=`)).toEqual([march.sale_id]);
  expect(await found(`search=${april.invoice_number.slice(4)}`)).toEqual([april.sale_id]);
  expect(await found(`company_id=${stranger.company_id}`)).toEqual(all);
  expect(await found('page=9')).toEqual([]);

  const { body } = await shop.owner.get('/api/pos-sales?limit=500');
  expect(body.pagination).toEqual({
    total: 3,
    totalItems: 3,
    page: 1,
    currentPage: 1,
    limit: 100,
    itemsPerPage: 100,
    totalPages: 1,
  });
  const { body: march10 } = await shop.owner.get(`/api/pos-sales/${march.sale_id}`);
  const { description: _, ...product } = march10.data.saleItems[0].product;
  expect(body.data[2]).toEqual({ ...march10.data, saleItems: [{ ...march10.data.saleItems[0], product }] });
});

test('an early sale without payments of its own was paid whole by its method', async () => {
  const shop = await aShop();
  const sale = await sold(shop);
  await db.run('DELETE FROM pos_sale_payments WHERE sale_id = ?', [sale.sale_id]);
  const { body } = await shop.owner.get(`/api/pos-sales/${sale.sale_id}`);
  expect(body.data.payments).toEqual([
    {
      sale_payment_id: null,
      sale_id: sale.sale_id,
      payment_method_id: shop.cash,
      amount: 2000,
      reference: null,
      notes: null,
      received_at: sale.sale_date,
      created_at: sale.sale_date,
      updated_at: null,
      paymentMethod: { payment_method_id: shop.cash, name: 'Efectivo', type: 'CASH' },
    },
  ]);
});

test('a line shows its presentation as it was sold, also when that is gone', async () => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const { presentation_id } = await aPresentation(shop, { equivalence_units: 12, sale_price: 900 });
  const line = { product_id: shop.products[0], presentation_id, quantity: 2, unit_price: 1000 };
  const sale = await sold(shop, { saleItems: [line] });
  const shown = { presentation_id, name: 'Caja', equivalence_units: 12, sale_price: 900, is_active: true };
  expect(sale.saleItems[0].presentation).toEqual({ ...shown, is_default: false });
  await ProductPresentation.destroy({ presentation_id });
  await db.run('UPDATE pos_sale_items SET presentation_name = NULL WHERE sale_id = ?', [sale.sale_id]);
  const { body } = await shop.owner.get(`/api/pos-sales/${sale.sale_id}`);
  const name = `Presentación #${presentation_id}`;
  expect(body.data.saleItems[0].presentation).toEqual({ ...shown, name, is_default: false });
});

test('of two who cancel a sale at once one does, and its stock comes back once', async () => {
  const shop = await aShop();
  const sale = await onCredit(shop);
  const cancel = () => shop.owner.post(`/api/pos-sales/${sale.sale_id}/cancel`);
  const replies = await Promise.all([cancel(), cancel()]);
  expect(replies.map(reply => [reply.status, reply.body.message]).sort()).toEqual([
    [200, 'POS sale cancelled successfully'],
    [400, 'POS sale is already cancelled'],
  ]);
  expect(replies.find(reply => reply.status === 200)?.body.data).toMatchObject({
    status: 'CANCELLED',
    payment_status: 'PENDING',
  });
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
  expect(await movementsOf(sale)).toBe('OUT 2, IN 2');
});

test('a sale is cancelled although the cash funds cannot follow', async () => {
  const shop = await aShop();
  const { sale_id } = await sold(shop);
  const log = vi.spyOn(console, 'error');
  await db.run('ALTER TABLE pos_cash_fund_movements RENAME TO away');
  const { status, body } = await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  await db.run('ALTER TABLE away RENAME TO pos_cash_fund_movements');
  expect({ status, sale: body.data.status }).toEqual({ status: 200, sale: 'CANCELLED' });
  expect(log).toHaveBeenCalledWith('Work after a stored change failed:', expect.any(Error));
  log.mockRestore();
});

test('the activity log tells what became of a sale', async () => {
  const shop = await aShop();
  const { sale_id, invoice_number, total_amount } = await sold(shop);
  const path = `/api/pos-sales/${sale_id}`;
  await shop.owner.get(path);
  await shop.owner.put(path, { notes: 'Para llevar' });
  await shop.owner.post(`${path}/cancel`);
  await shop.owner.delete(path);
  const where = { entity_type: 'pos_sale', entity_id: sale_id };
  const rows = await Log.findAll({ where, order: { log_id: 'asc' } });
  expect(rows.map(row => [row.action, row.description && JSON.parse(row.description)])).toEqual([
    ['create', { invoice_number, total_amount }],
    ['view', null],
    ['update', { invoice_number }],
    ['update', { action: 'cancelled', invoice_number }],
    ['delete', { invoice_number }],
  ]);
});

test('only an administrator cancels a sale, also through a change', async () => {
  const shop = await aShop();
  const cashier = await aColleague(shop.owner, 'cashier');
  const { sale_id } = await sold(shop);
  const refusal = { success: false, message: 'Only administrators can cancel POS sales' };
  const replies = [
    await cashier.post(`/api/pos-sales/${sale_id}/cancel`),
    await cashier.post('/api/pos-sales/999999/cancel'),
    await cashier.put(`/api/pos-sales/${sale_id}`, { status: 'CANCELLED' }),
  ];
  for (const reply of replies) expect(reply).toMatchObject({ status: 403, body: refusal });
  const { status } = await shop.owner.put(`/api/pos-sales/${sale_id}`, { status: 'CANCELLED' });
  expect(status).toBe(200);
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
});

test('a sale is deleted with its lines and payments, unless it is completed and paid', async () => {
  const shop = await aShop();
  const paid = await sold(shop);
  const credit = await onCredit(shop);
  const remove = ({ sale_id }: { sale_id: number }) => shop.owner.delete(`/api/pos-sales/${sale_id}`);
  expect(await remove(paid)).toMatchObject({
    status: 400,
    body: { message: 'Cannot delete a completed and paid sale' },
  });
  await shop.owner.post(`/api/pos-sales/${paid.sale_id}/cancel`);
  for (const sale of [paid, credit]) {
    const { status, body } = await remove(sale);
    expect({ status, body }).toEqual({
      status: 200,
      body: { success: true, message: 'POS sale deleted successfully' },
    });
  }
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
  expect(await movementsOf(paid)).toBe('OUT 2, IN 2');
  for (const table of ['pos_sales', 'pos_sale_items', 'pos_sale_payments']) {
    const sales = [paid.sale_id, credit.sale_id];
    expect(await db.select(`SELECT sale_id FROM ${table} WHERE sale_id IN (:sales)`, { sales })).toEqual([]);
  }
});

test('a sale of another company is missing, for whatever is done to it', async () => {
  const { sale_id } = await sold(await aShop());
  const { owner } = stranger;
  const found = 'Error fetching POS sale: POS sale not found';
  const path = `/api/pos-sales/${sale_id}`;
  expect(await owner.get(path)).toMatchObject({ status: 404, body: { message: found } });
  expect(await owner.delete(path)).toMatchObject({ status: 404, body: { message: found } });
  const missing = { status: 404, body: { message: 'POS sale not found' } };
  expect(await owner.put(path, { notes: 'mine' })).toMatchObject(missing);
  expect(await owner.post(`${path}/cancel`)).toMatchObject(missing);
  const invalid = { status: 400, body: { message: 'Valid sale ID is required' } };
  expect(await owner.get('/api/pos-sales/abc')).toMatchObject(invalid);
});

interface Change {
  what: string;
  change: (shop: Shop) => object;
  becomes: (shop: Shop) => object;
  /** Of the two products, of which there were ten each. */
  stock?: [number, number];
}

const paidWith = (payment_method_id: number, amount: number) => [{ payment_method_id, amount }];

test.each<Change>([
  {
    what: 'notes alone leave everything else',
    change: () => ({ notes: 'Para llevar' }),
    becomes: ({ cash, card }) => ({
      notes: 'Para llevar',
      total_amount: 2000,
      payments: [...paidWith(cash, 1500), ...paidWith(card, 500)],
    }),
  },
  {
    what: 'another method takes over the whole payment',
    change: ({ card }) => ({ payment_method_id: card }),
    becomes: ({ card }) => ({ payment_method_id: card, payments: paidWith(card, 2000) }),
  },
  {
    what: 'new lines take other stock',
    change: ({ products, cash }) => ({
      saleItems: [{ product_id: products[1], quantity: 3, unit_price: 100 }],
      discount: 0,
      tax: 0,
      payments: paidWith(cash, 300),
    }),
    becomes: ({ cash }) => ({ subtotal: 300, total_amount: 300, payments: paidWith(cash, 300) }),
    stock: [10, 7],
  },
  {
    what: 'new lines of the same total leave the payments',
    change: ({ products }) => ({ saleItems: [{ product_id: products[1], quantity: 4, unit_price: 500 }] }),
    becomes: ({ cash, card }) => ({ payments: [...paidWith(cash, 1500), ...paidWith(card, 500)] }),
    stock: [10, 6],
  },
  {
    what: 'a sale on credit has no payments',
    change: () => ({ payment_status: 'PENDING', status: 'PENDING' }),
    becomes: () => ({ payment_status: 'PENDING', payment_method_id: null, payments: [] }),
  },
])('when a sale is changed, $what', async ({ change, becomes, stock = [8, 10] }) => {
  const shop = await aShop({ products: [{}, {}] });
  const { cash, card, products } = shop;
  const sale = await sold(shop, { payments: [...paidWith(cash, 1500), ...paidWith(card, 500)] });
  const { status, body } = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, change(shop));
  expect({ status, message: body.message }).toEqual({
    status: 200,
    message: 'POS sale updated successfully',
  });
  expect(body.data).toMatchObject(becomes(shop));
  expect(await Promise.all(products.map(shop.stockOf))).toEqual(stock);
});

test('the discount of the sale itself stays when only its lines change', async () => {
  const shop = await aShop();
  const [product_id] = shop.products;
  const line = { product_id, quantity: 2, unit_price: 1000, discount: 100 };
  const sale = await sold(shop, { payment_status: 'PENDING', saleItems: [line], discount: 300 });
  expect(sale.discount).toBe(400);
  const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
  const { body } = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, { saleItems });
  expect(body.data).toMatchObject({ discount: 300, total_amount: 700 });
});

test('a refused change tells why and changes nothing', async () => {
  const shop = await aShop({ products: [{ stock: 5 }] });
  const product_id = shop.products[0] as number;
  const { location_id: empty } = await Location.create({ company_id: shop.company_id, name: 'Empty' });
  const sale = await sold(shop);
  const line = { product_id, quantity: 1, unit_price: 1000 };
  const refusals: [change: object, status: number, message: string][] = [
    [{ saleItems: [] }, 400, 'At least one sale item is required'],
    [{ saleItems: [{ ...line, product_id: 999_999 }] }, 404, 'Product not found: 999999'],
    [{ saleItems: [line] }, 400, 'Payments total must match sale total'],
    [{ saleItems: [{ ...line, quantity: 6 }] }, 400, 'Insufficient stock for Arroz. Available quantity: 5'],
    [{ location_id: empty }, 400, `Insufficient stock for Product ID ${product_id}. Available quantity: 0`],
    [{ location_id: stranger.location_id }, 400, 'Location not found'],
    [{ client_id: stranger.client_id }, 400, 'Client not found'],
    [{ payment_method_id: stranger.cash }, 404, `Payment method not found: ${stranger.cash}`],
    [{ payments: paidWith(shop.cash, 5) }, 400, 'Payments total must match sale total'],
    [{ payment_status: 'LATER' }, 400, 'Invalid payment status. Must be PAID or PENDING'],
  ];
  for (const [change, status, message] of refusals) {
    const reply = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, change);
    expect({ change, status: reply.status, message: reply.body.message }).toEqual({
      change,
      status,
      message,
    });
  }
  const { body } = await shop.owner.get(`/api/pos-sales/${sale.sale_id}`);
  expect(body.data).toEqual(sale);
  expect(await shop.stockOf(product_id)).toBe(3);
  expect(await movementsOf(sale)).toBe('OUT 2');
});

test('a cancelled sale comes back only as a completed one, and only while its stock is there', async () => {
  const shop = await aShop({ products: [{ stock: 2 }] });
  const product_id = shop.products[0] as number;
  const { sale_id } = await sold(shop);
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  const cancelled = { status: 400, body: { message: 'Cannot update a cancelled sale' } };
  expect(await put({ notes: 'x' })).toMatchObject(cancelled);
  await Inventory.update({ quantity: 1 }, { product_id });
  const short = { status: 400, body: { message: `Insufficient stock for product ${product_id}` } };
  expect(await put({ status: 'COMPLETED' })).toMatchObject(short);
  await Inventory.update({ quantity: 2 }, { product_id });
  expect((await put({ status: 'COMPLETED' })).body.data).toMatchObject({ status: 'COMPLETED' });
  expect(await shop.stockOf(product_id)).toBe(0);
});

test('a sale on credit becomes a paid one only with its money', async () => {
  const shop = await aShop();
  const { sale_id } = await onCredit(shop);
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  const paid = { payment_status: 'PAID', status: 'COMPLETED' };
  const unpaid = { status: 400, body: { message: 'Payments total must match sale total' } };
  expect(await put(paid)).toMatchObject(unpaid);
  const { status, body } = await put({ ...paid, payments: paidWith(shop.cash, 2000) });
  expect(status).toBe(200);
  expect(body.data).toMatchObject({ ...paid, payment_method_id: shop.cash, payments: [{ amount: 2000 }] });
});

test.each([
  { what: 'partly paid', payment_status: 'PENDING', notes: null },
  { what: 'paid off', payment_status: 'PAID', notes: 'ABONO cuenta Doña Rosa' },
] as const)('a sale on credit that is $what changes its notes alone, and can be cancelled', async settled => {
  const shop = await aShop();
  const { sale_id } = await onCredit(shop);
  await db.run(
    `INSERT INTO pos_sale_payments (sale_id, payment_method_id, amount, notes) VALUES (?, ?, 500, ?)`,
    [sale_id, shop.cash, settled.notes],
  );
  await PosSale.update({ payment_status: settled.payment_status }, { sale_id });
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  expect(await put({ total_amount: 1, notes: 'x' })).toMatchObject({
    status: 400,
    body: { message: 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.' },
  });
  expect((await put({ notes: 'Paga el viernes' })).body.data.payments).toHaveLength(1);
  expect((await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`)).status).toBe(200);
});

test('money that is split anew stays in the session and at the time in which it came', async () => {
  const shop = await aShop();
  const { cash, card, company_id } = shop;
  const { sale_id } = await sold(shop);
  const { lastID: session_id } = await db.run(
    `INSERT INTO pos_register_sessions (company_id, terminal_id, status) VALUES (?, 1, 'CLOSED')`,
    [company_id],
  );
  for (const [method, expected] of [
    [cash, 2500],
    [card, 0],
  ]) {
    await db.run(
      `INSERT INTO pos_register_session_methods (session_id, register_id, payment_method_id, expected_amount)
       VALUES (?, ?, ?, ?)`,
      [session_id, method, method, expected],
    );
  }
  const received_at = '2026-03-10 10:00:00';
  await db.run(
    `UPDATE pos_sale_payments SET received_at = :received_at, session_id = :session_id, register_id = :cash,
       session_method_id = (SELECT session_method_id FROM pos_register_session_methods
         WHERE session_id = :session_id AND payment_method_id = :cash)
     WHERE sale_id = :sale_id`,
    { received_at, session_id, cash, sale_id },
  );
  const payments = [...paidWith(card, 800), ...paidWith(cash, 1200)];
  const { body } = await shop.owner.put(`/api/pos-sales/${sale_id}`, { payments });
  expect(body.data.payments).toMatchObject(payments.map(payment => ({ ...payment, received_at })));
  expect(
    await db.select(
      `SELECT methods.payment_method_id, methods.expected_amount, payments.amount, payments.register_id
       FROM pos_register_session_methods AS methods
       JOIN pos_sale_payments AS payments ON payments.session_method_id = methods.session_method_id
       WHERE payments.session_id = ? ORDER BY methods.session_method_id`,
      [session_id],
    ),
  ).toEqual([
    { payment_method_id: cash, expected_amount: 1700, amount: 1200, register_id: cash },
    { payment_method_id: card, expected_amount: 800, amount: 800, register_id: card },
  ]);
});

test('who may give no credit at a terminal cannot turn a paid sale into one on credit', async () => {
  const shop = await aShop();
  const { company_id, location_id, owner } = shop;
  const { terminal_id } = await PosTerminal.create({ location_id, terminal_name: 'Caja' });
  const cashier = await aColleague(owner, 'cashier');
  const { sale_id } = await sold(shop, { terminal_id });
  const giveCredit = (who: Person) => who.put(`/api/pos-sales/${sale_id}`, { payment_status: 'PENDING' });
  const scope = { company_id, resource_type: 'posTerminal', resource_id: terminal_id };
  await replaceGrants(scope, [{ user_id: cashier.user.user_id, actions: ['session.open'] }]);
  expect(await giveCredit(cashier)).toMatchObject({
    status: 403,
    body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
  });
  expect((await giveCredit(owner)).status).toBe(200);
  expect((await cashier.put(`/api/pos-sales/${sale_id}`, { payment_status: 'PENDING' })).status).toBe(200);
});
