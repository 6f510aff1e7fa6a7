/*
 * Tests point-of-sale sales through the API: what is stored and charged, which stock is taken and
 * given back, how invoices are numbered, and what lists and single sales show. Most tests make a
 * shop with a known stock, send sales and compare both the reply and the stock that is left.
 * Invoice numbers are shared by all companies, so they are compared with each other instead of
 * with fixed values. Some tests send requests at the same time, or change the database directly to
 * create a state that the API would not quickly reach.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { StockMovement } from '../../server/model/catalog/stockMovement.ts';
import { CompletedRequest } from '../../server/model/completedRequest.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosSaleItem } from '../../server/model/sales/posSaleItem.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { cleanUpOldRequests } from '../../server/services/requestCleanupService.ts';
import { freezeClock } from '../support/clock.ts';
import { aSale, createCreditSale, createSale } from '../support/sales.ts';
import { signIn } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

/**
 * A second company for the whole file. Its ids exist but belong to someone else, so they test more
 * than an unknown id would.
 */
const stranger = await aShop();

/**
 * Writes a presentation of the shop's first product straight to the database; `details` may
 * override any of the defaults.
 */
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
  // The lines make 2 × 1000 = 2000. The discount is 100 + 20 = 120 and the tax 50 + 20 = 70, so
  // the total is 2000 - 120 + 70 = 1950, which the payments of 1500 and 450 match. line_total
  // stays at 2000, before the line's own discount and tax.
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
  // The movement is found by the id of the sale, which links the change in stock to its cause.
  const movement = await StockMovement.findOne({ where: { reference_id: body.data.sale_id } });
  expect(movement).toMatchObject({ movement_type: 'OUT', reference_type: 'POS_SALE', quantity: 2 });
  // Letters after the number are ignored, and reading the sale gives exactly what creating it
  // returned.
  const { body: read } = await shop.owner.get(`/api/pos-sales/${body.data.sale_id}abc`);
  expect(read.data).toEqual(body.data);
});

test('a sale of a thousand lines is stored whole', async () => {
  const shop = await aShop({ products: [{ stock: 1001 }] });
  const [product_id] = shop.products;
  // All lines name the same product, so 1000 of the 1001 must go, and one is left.
  const saleItems = Array.from({ length: 1000 }, () => ({ product_id, quantity: 1, unit_price: 1 }));
  const payments = [{ payment_method_id: shop.cash, amount: 1000 }];
  const sale = await createSale(shop, { saleItems, payments });
  expect(sale.saleItems).toHaveLength(1000);
  expect(await shop.stockOf(product_id as number)).toBe(1);
});

test('a refused sale names the reason and changes nothing', async () => {
  const shop = await aShop({ products: [{ name: 'Arroz', stock: 3 }] });
  const [product_id] = shop.products;
  const line = { product_id, quantity: 2, unit_price: 1000 };
  // Two rules to break: a quantity of 1.5 is not whole, and 3 is whole but no multiple of 2.
  const box = await aPresentation(shop, { allows_decimal_quantity: false, quantity_step: 2 });
  const { presentation_id } = box;
  // A real terminal, but at a location of the other company.
  const terminal = await PosTerminal.create({ location_id: stranger.location_id, terminal_name: 'Caja' });
  // Each entry changes an otherwise valid sale and names the expected status and message. Stock is
  // counted over the whole sale: two lines of 2 are refused with 3 in stock, though each alone
  // would fit, and that holds for a pending sale too.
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
      'Insufficient stock for Arroz. Available quantity: 3',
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
      { payments: [{ payment_method_id: shop.cash, amount: 1999.49 }] },
      400,
      'Payments total must match sale total',
    ],
    [
      { discount: 5000, payment_status: 'PENDING' },
      400,
      'Validation failed: total_amount must be at least 0',
    ],
  ];
  for (const [change, status, message] of refusals) {
    const reply = await shop.owner.post('/api/pos-sales', aSale(shop, change));
    // `change` is part of the comparison only so that a failure shows which case it was.
    expect({ change, status: reply.status, message: reply.body.message }).toEqual({
      change,
      status,
      message,
    });
  }
  // Checked after all refusals: whichever check stopped a sale, no sale, movement or missing stock
  // may remain.
  expect(await PosSale.count({ company_id: shop.company_id })).toBe(0);
  expect(await shop.stockOf(product_id as number)).toBe(3);
  expect(await StockMovement.count({ product_id })).toBe(0);
});

// From a stock of 30, two boxes take 2 × 12 = 24 and leave 6. A third of a box is 0.333333 × 12 =
// 3.999996, which must count as 4 whole pieces and leave 26.
test.each([
  { sold: 'two boxes of twelve', equivalence: 12, quantity: 2, left: 6 },
  { sold: 'three quarters of a kilogram', equivalence: 1, step: 0.25, quantity: 0.75, left: 29.25 },
  { sold: 'a third of a box', equivalence: 12, quantity: 0.333333, left: 26 },
])('$sold leave $left in stock, and all of it comes back when the sale is cancelled', async line => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const product_id = shop.products[0] as number;
  const { presentation_id } = await aPresentation(shop, {
    equivalence_units: line.equivalence,
    quantity_step: line.step ?? null,
  });
  // A pending sale takes its stock right away, not when it is paid.
  const sale = await createSale(shop, {
    payment_status: 'PENDING',
    saleItems: [{ product_id, presentation_id, quantity: line.quantity, unit_price: 100 }],
  });
  expect(await shop.stockOf(product_id)).toBe(line.left);
  // The box changes its size between sale and cancellation. With the new size, two boxes would
  // bring back 100 instead of 24, so the cancellation has to use what was really taken.
  await ProductPresentation.update({ equivalence_units: 50 }, { presentation_id });
  expect((await shop.owner.post(`/api/pos-sales/${sale.sale_id}/cancel`)).status).toBe(200);
  expect(await shop.stockOf(product_id)).toBe(30);
});

test('a pack takes the pieces that it had when it was ordered, though the catalog has another size by now', async () => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const product_id = shop.products[0] as number;
  const { presentation_id } = await aPresentation(shop, { equivalence_units: 4 });
  const line = { product_id, presentation_id, quantity: 1, unit_price: 14_000 };
  // This line brings the name and size it was ordered with; the plain line next to it gets those
  // of the catalog.
  const ordered = { ...line, presentation_name: 'Six-pack', presentation_equivalence_units: 6 };
  const payments = [{ payment_method_id: shop.cash, amount: 28_000 }];
  const { sale_id } = await createSale(shop, { saleItems: [ordered, line], payments });
  const { saleItems } = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  // The first line keeps 'Six-pack' and 6, although the catalog says 'Caja' and 4.
  expect(saleItems).toMatchObject([
    { presentation: { name: 'Six-pack', equivalence_units: 6 } },
    { presentation: { equivalence_units: 4 } },
  ]);
  // 30 - 6 - 4 = 20: each line takes stock by its own size.
  expect(await shop.stockOf(product_id)).toBe(20);
});

test('the last tenth of three can be sold, and three shares of a price make the whole price', async () => {
  // In floating point, 0.3 - 0.1 - 0.1 is slightly less than 0.1, so without rounding the third
  // sale would be refused.
  const shop = await aShop({ products: [{ stock: 0.3 }] });
  const product_id = shop.products[0] as number;
  for (let time = 0; time < 3; time += 1) {
    const saleItems = [{ product_id, quantity: 0.1, unit_price: 1000 }];
    await createSale(shop, { saleItems, payments: [{ payment_method_id: shop.cash, amount: 100 }] });
  }
  expect(await shop.stockOf(product_id)).toBe(0);
  await Inventory.update({ quantity: 10 }, { product_id });
  // Each line is 3.33333 and shows 3.33. Adding the shown amounts would give 9.99, so the total
  // has to be rounded after adding the exact ones: 9.99999 becomes 10.
  const third = { product_id, quantity: 0.333333, unit_price: 10 };
  const sale = await createSale(shop, {
    saleItems: [third, third, third],
    payments: [{ payment_method_id: shop.cash, amount: 10 }],
  });
  expect(sale).toMatchObject({ total_amount: 10, saleItems: [{ line_total: 3.33 }, {}, {}] });
});

// If the claim were believed, 2 × -3 would add 6 to the stock, and 2 × 12 would ask for 24 of 5.
// Only the quantity may count, so 5 - 2 = 3 are left.
test.each([-3, 12])(
  'a line without a presentation takes its own stock, though a request claims %i for each',
  async units => {
    const shop = await aShop({ products: [{ stock: 5 }] });
    const product_id = shop.products[0] as number;
    const line = { product_id, quantity: 2, unit_price: 1000, presentation_equivalence_units: units };
    await createSale(shop, { saleItems: [line] });
    expect(await shop.stockOf(product_id)).toBe(3);
  },
);

test('the sales of a day are numbered together for all companies, also after the 9999th', async () => {
  // Keeps the date fixed, as a new day would start a new series in the middle of the test.
  freezeClock();
  const shop = await aShop({ products: [{ stock: 100 }] });
  // The number is the third part of `POS-<date>-<number>`.
  const numberOf = (sale: { invoice_number: string }) => Number(sale.invoice_number.split('-')[2]);
  const first = await createSale(shop);
  expect(numberOf(await createSale(stranger))).toBe(numberOf(first) + 1);
  // The first 12 characters, `POS-` and eight digits of the date, identify the series.
  const series = first.invoice_number.slice(0, 12);
  // Moves the counter close to the limit instead of making thousands of sales.
  await db.run('UPDATE document_numbers SET last_number = 9998 WHERE series = ?', [series]);
  const sales = await Promise.all(Array.from({ length: 4 }, () => createSale(shop)));
  // Sorted as numbers, since as text 10000 would come before 9999. Four simultaneous sales must
  // get four different numbers without a gap.
  expect(sales.map(numberOf).sort((a, b) => a - b)).toEqual([9999, 10_000, 10_001, 10_002]);
});

test('simultaneous sales of the last pieces never sell more than the stock', async () => {
  const shop = await aShop({ products: [{ stock: 10 }, { stock: 10 }] });
  const [rice, beans] = shop.products as [number, number];
  const replies = await Promise.all(
    Array.from({ length: 8 }, (_, index) => {
      // Half of the sales list the products in the opposite order. Transactions that lock rows in
      // different orders can block each other, so this also tests that no sale fails that way.
      const lines = [rice, beans].map(product_id => ({ product_id, quantity: 2, unit_price: 500 }));
      return shop.owner.post(
        '/api/pos-sales',
        aSale(shop, { saleItems: index % 2 ? lines : lines.reverse() }),
      );
    }),
  );
  // Every sale takes 2 of each product, so 10 are enough for five of the eight.
  expect(replies.map(reply => reply.status).sort()).toEqual([201, 201, 201, 201, 201, 400, 400, 400]);
  expect([await shop.stockOf(rice), await shop.stockOf(beans)]).toEqual([0, 0]);
});

test('a repeated request sells once', async () => {
  const shop = await aShop();
  const form = aSale(shop, { request_id: 'lost-reply' });
  // Both copies are sent at once, so the second cannot count on the first being finished.
  const [first, again] = await Promise.all([1, 2].map(() => shop.owner.post('/api/pos-sales', form)));
  expect(first?.status).toBe(201);
  // The copy gets the same successful reply, but the stock below has fallen only once.
  expect(again).toMatchObject({ status: 201, body: first?.body });
  expect(await shop.stockOf(shop.products[0] as number)).toBe(8);
  // The same id with other contents is no repetition, and is refused as a conflict.
  const other = await shop.owner.post('/api/pos-sales', { ...form, notes: 'another one' });
  expect(other.status).toBe(409);
});

test('request ids are stored forever, and responses for thirty days', async () => {
  const shop = await aShop();
  const form = aSale(shop, { request_id: 'of-last-month' });
  await shop.owner.post('/api/pos-sales', form);
  const stockOf = () => shop.stockOf(shop.products[0] ?? 0);
  freezeClock();
  // One day more than the thirty for which responses are kept.
  vi.setSystemTime(Date.now() + 31 * 86_400_000);
  const { email, password } = shop.owner;
  // Signs in again after the jump, so that the test does not depend on a session that is a month
  // old.
  const owner = await signIn(email, password);
  // A fresh request for comparison: the cleanup must leave its response alone.
  await owner.post('/api/pos-sales', { ...form, request_id: 'of-today' });
  await cleanUpOldRequests();
  const kept = await CompletedRequest.findAll({ where: { company_id: shop.company_id } });
  // Only the response of today is left. The next requests show that the old id is still known.
  expect(kept.filter(({ answer }) => answer).map(({ request_id }) => request_id)).toEqual(['of-today']);
  // A device that was offline for a month sends its old request again.
  const left = await stockOf();
  // The old response is gone, but the id still prevents a second sale: the stock stays the same.
  await owner.post('/api/pos-sales', form);
  expect((await owner.post('/api/pos-cash/sent-sales/of-last-month')).body.data).toEqual({});
  expect(await stockOf()).toBe(left);
});

// Only on MySQL, as SQLite runs one writing transaction at a time.
test.runIf(db.dialect === 'mysql')('a slow sale does not block the numbering of other sales', async () => {
  const [slow, quick] = [await aShop(), await aShop()];
  // `started` tells the test that the slow sale has reached the storing of its lines, and `gate`
  // holds it there until the test lets it go on.
  const started = Promise.withResolvers<void>();
  const gate = Promise.withResolvers<void>();
  // Taken before the spy is installed; afterwards the same name would lead back to the spy.
  const store = PosSaleItem.createMany.bind(PosSaleItem);
  // Only the first call is held up, so the quick sale stores its lines as usual.
  vi.spyOn(PosSaleItem, 'createMany').mockImplementationOnce(async lines => {
    started.resolve();
    await gate.promise;
    await store(lines);
  });
  const long = slow.owner.post('/api/pos-sales', aSale(slow));
  // Without this wait the quick sale could come first and be the one that is held up.
  await started.promise;
  // Awaited while the slow sale is still held, so a lock on the numbering would stop the test
  // here.
  const { status, body } = await quick.owner.post('/api/pos-sales', aSale(quick));
  gate.resolve();
  expect([status, (await long).status]).toEqual([201, 201]);
  // The slow sale began first but has the higher number, so it got its number only after its lines
  // were stored.
  expect((await long).body.data.invoice_number > body.data.invoice_number).toBe(true);
});

test('the list of sales is paginated, the newest first, and can be filtered', async () => {
  const shop = await aShop({ products: [{ stock: 100 }] });
  // The last second of the day, to show that a filter by `to_date` includes that whole day.
  const march = await createSale(shop, { sale_date: '2026-03-10 23:59:59', client_id: shop.client_id });
  const april = await createSale(shop, { sale_date: '2026-04-01 10:00:00' });
  const credit = await createCreditSale(shop);
  // Returns the ids in the order of the list, so each comparison checks the sorting too.
  const found = async (query: string) => {
    const { body } = await shop.owner.get(`/api/pos-sales?${query}`);
    return body.data.map((sale: { sale_id: number }) => sale.sale_id);
  };
  const all = [credit, april, march].map(sale => sale.sale_id);
  expect(await found('')).toEqual(all);
  // Two of the three sales fill the first page, which leaves the oldest for the second.
  expect(await found('limit=2&page=2')).toEqual([march.sale_id]);
  expect(await found('from_date=2026-03-10&to_date=2026-03-10')).toEqual([march.sale_id]);
  expect(await found('payment_status=PENDING&status=PENDING')).toEqual([credit.sale_id]);
  expect(await found(`client_id=${shop.client_id}&terminal_id=`)).toEqual([march.sale_id]);
  // A part of the invoice number is enough, here without `POS-`.
  expect(await found(`search=${april.invoice_number.slice(4)}`)).toEqual([april.sale_id]);
  // Asking for another company has no effect: the list still shows the user's own sales.
  expect(await found(`company_id=${stranger.company_id}`)).toEqual(all);
  // A page beyond the end is empty, not an error.
  expect(await found('page=9')).toEqual([]);

  // The limit is cut from 500 to 100, and the reply gives several values under two names.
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
  // The description of a product is served only with a single sale. Apart from that, the sale in
  // the list must equal the one read by its id.
  const { description: _, ...product } = march10.data.saleItems[0].product;
  expect(body.data[2]).toEqual({ ...march10.data, saleItems: [{ ...march10.data.saleItems[0], product }] });
});

test('a line shows its presentation as it was sold, also when that is gone', async () => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const { presentation_id } = await aPresentation(shop, { equivalence_units: 12, sale_price: 900 });
  const line = { product_id: shop.products[0], presentation_id, quantity: 2, unit_price: 1000 };
  const sale = await createSale(shop, { saleItems: [line] });
  // 900 is the price of the presentation in the catalog, not the 1000 charged on the line.
  const shown = { presentation_id, name: 'Caja', equivalence_units: 12, sale_price: 900, is_active: true };
  expect(sale.saleItems[0].presentation).toEqual({ ...shown, is_default: false });
  // First the presentation disappears from the catalog, then its name from the sold line, so
  // neither source can supply the name.
  await ProductPresentation.destroy({ presentation_id });
  await db.run('UPDATE pos_sale_items SET presentation_name = NULL WHERE sale_id = ?', [sale.sale_id]);
  const { body } = await shop.owner.get(`/api/pos-sales/${sale.sale_id}`);
  // The name falls back to one made from the id, while size and price still come out as they were
  // when sold.
  const name = `Presentación #${presentation_id}`;
  expect(body.data.saleItems[0].presentation).toEqual({ ...shown, name, is_default: false });
});
