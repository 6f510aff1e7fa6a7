/*
 * Checks the report endpoints with sales and stock whose figures can be worked out by hand. Goods
 * are sold through the API, and a few rows are then rewritten by SQL where a test needs fixed
 * dates, units or stock. The reports are fetched mainly through read, which adds the company id
 * and hands back the body. Every test sets up its own shop or owner, so none of them counts rows
 * that another one left behind.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Log } from '../../server/model/log.ts';
import { aColleague, anOwner } from '../support/server.ts';
import { anOpenShop, aShop, type Shop } from '../support/shop.ts';

const REPORTS = '/api/reports';

/**
 * Hands back the body without the status, so a refused request shows up as missing data. The query
 * is spread after the company id and could replace it. Because only two fields of a shop are
 * needed, a test can pair one owner with the company of another.
 */
const read = async (
  { owner, company_id }: Pick<Shop, 'owner' | 'company_id'>,
  report: string,
  query = {},
) => {
  const parameters = new URLSearchParams({ company_id: String(company_id), ...query });
  return (await owner.get(`${REPORTS}/${report}?${parameters}`)).body;
};

/** Three sales in three different months, the last one cancelled. */
async function aShopWithSales() {
  const shop = await anOpenShop({
    products: [
      { name: 'Arroz', price: 1000, stock: 50 },
      { name: 'Café', price: 5000, stock: 50 },
    ],
  });
  const { owner, products, client_id } = shop;
  // The default 0 keeps the type a plain number for the calls below.
  const [rice = 0, coffee = 0] = products;
  // The awaits run one after another, so the ids stand in the order of selling and match the dates
  // below by index. The first sale has two lines, 3 × 1000 + 1 × 5000 = 8000; the second is 5 ×
  // 1000 and the third 2 × 5000.
  const sales = [
    await shop.sell(rice, 3, {
      client_id,
      total_amount: 8000,
      saleItems: [
        { product_id: rice, quantity: 3, unit_price: 1000 },
        { product_id: coffee, quantity: 1, unit_price: 5000 },
      ],
    }),
    await shop.sell(rice, 5),
    await shop.sell(coffee, 2),
  ].map(({ body }) => body.data.sale.sale_id as number);
  // The first two dates lie on either side of the turn of a month, half an hour before midnight
  // and midnight itself, so a month filter that cuts at the wrong hour fails.
  const dates = ['2026-01-31 23:30:00', '2026-02-01 00:00:00', '2026-03-10 09:00:00'];
  for (const [index, date] of dates.entries()) {
    // Setting the date after the sale makes the expected figures independent of the day on which
    // the tests run.
    await db.run('UPDATE pos_sales SET sale_date = ? WHERE sale_id = ?', [date, sales[index]]);
  }
  await owner.post(`/api/pos-sales/${sales[2]}/cancel`);
  return { ...shop, sales };
}

test('the selling report lists every line, the newest first, and adds up what was not cancelled', async () => {
  const shop = await aShopWithSales();
  const [first, second, third] = shop.sales;
  const report = await read(shop, 'selling-report');
  expect(report.pagination).toMatchObject({ currentPage: 1, totalPages: 1, totalItems: 4, itemsPerPage: 10 });
  // The cancelled sale is listed below but not summed: 3 + 1 + 5 = 9 units, 8000 + 5000 = 13,000
  // in revenue, and 13,000 over 2 orders gives 6500.
  expect(report.summary).toEqual({
    total_sales: 9,
    total_revenue: 13_000,
    total_orders: 2,
    avg_order_value: 6500,
  });
  // The stored 09:00 comes back as 14:00 UTC, so stored times count as five hours behind UTC.
  // toMatchObject ignores extra fields but not extra elements, so exactly these four lines may
  // appear.
  expect(report.data).toMatchObject([
    {
      order_id: third,
      order_date: '2026-03-10T14:00:00.000Z',
      order_status: 'CANCELLED',
      customer: { client_id: null, name: 'Walk-in Customer' },
      product: { name: 'Café' },
      total_price: 10_000,
    },
    { order_id: second, quantity_sold: 5, unit_price: 1000, location: { name: 'Counter' } },
    { order_id: first, product: { name: 'Arroz' }, quantity_sold: 3, total_price: 3000 },
    { order_id: first, customer: { name: 'Doña Rosa' }, product: { name: 'Café' } },
  ]);

  // Sales of a deleted product stay in the report.
  await shop.owner.delete(`/api/products/${shop.products[0]}`);
  expect((await read(shop, 'selling-report')).pagination.totalItems).toBe(4);
  // These are the two lines of the first sale. In UTC it took place on 1 February, so the month
  // has to be cut by the stored local time.
  expect((await read(shop, 'selling-report', { month: '2026-01' })).pagination.totalItems).toBe(2);
});

test('the chart of the selling report includes all filtered sales, whatever their number', async () => {
  const shop = await aShopWithSales();
  const { owner, products, client_id } = shop;
  // A second product with the same name. The chart joins the two into one entry, while its totals
  // still count them as separate products.
  const namesake = await owner.post('/api/products', { name: 'Arroz', item_type: 'service' });
  const product_id = namesake.body.data.product_id;
  const saleItems = [{ product_id, quantity: 2, unit_price: 400 }];
  await shop.sell(product_id, 2, { client_id, saleItems, total_amount: 800 });
  // A tray stands for 12 units, so the sale of two trays adds 24 units and 2 × 9000 = 18,000 to
  // Café.
  const tray = { product_id: products[1], name: 'Paca', equivalence_units: 12, sale_price: 9000 };
  const { presentation_id } = (await owner.post('/api/product-presentations', tray)).body.data;
  await shop.sell(products[1] ?? 0, 1, {
    saleItems: [{ product_id: products[1], presentation_id, quantity: 2, unit_price: 9000 }],
    total_amount: 18_000,
  });
  // 3000 + 5000 + 800 = 8800 for 3 + 5 + 2 = 10 units, the last part coming from the namesake.
  const rice = { name: 'Arroz', revenue: 8800, units: 10, lines: 3, customers: 2, locations: 1 };
  // 5000 + 18,000 = 23,000 for 1 + 24 = 25 units. The cancelled sale of 10,000 is left out.
  const coffee = { name: 'Café', revenue: 23_000, units: 25, lines: 2, customers: 2, locations: 1 };
  const { data } = await read(shop, 'selling-report/products');
  // Sales without a client count together as one customer, shown as null. That customer leads both
  // lists with the larger revenue: 18,000 against 5000 for Café, and 5000 against 3800 for Arroz.
  expect(data).toMatchObject({
    totals: { revenue: 31_800, units: 35, products: 3, orders: 4 },
    products: [
      { ...coffee, top_customers: [null, 'Doña Rosa'] },
      { ...rice, top_customers: [null, 'Doña Rosa'] },
    ],
  });
  const january = await read(shop, 'selling-report/products', { month: '2026-01' });
  // The last sale is given in UTC and so carries a February date, although it belongs to January
  // in local time.
  expect(january.data).toMatchObject({
    totals: { revenue: 8000, units: 4, products: 2, orders: 1 },
    products: [
      { name: 'Café', last_sale: '2026-02-01T04:30:00.000Z', top_customers: ['Doña Rosa'] },
      { name: 'Arroz', revenue: 3000 },
    ],
  });
});

test('the chart counts six bottles of a six-pack as one pack, at the price of a pack', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Cerveza', price: 18_000 }] });
  const [product_id = 0] = shop.products;
  // Six bottles come to 6 × 0.166667 = 1.000002 packs, while exactly 1 is expected below, so the
  // tiny excess must not reach the report.
  const bottle = { product_id, name: 'Botella', equivalence_units: 0.166667, sale_price: 3000 };
  const { presentation_id } = (await shop.owner.post('/api/product-presentations', bottle)).body.data;
  const saleItems = [{ product_id, presentation_id, quantity: 6, unit_price: 3000 }];
  await shop.sell(product_id, 1, { saleItems });
  const { data } = await read(shop, 'selling-report/products');
  expect(data.products).toMatchObject([{ name: 'Cerveza', units: 1, revenue: 18_000 }]);
});

test('the pages of the selling report hold each line once, in one order', async () => {
  const shop = await aShopWithSales();
  // Asks for five pages of one line each, although there are four lines; the fifth adds nothing.
  // The requests run at the same time, but Promise.all keeps the results in page order.
  const pagesOf = async (query: object) => {
    const pages = await Promise.all(
      [1, 2, 3, 4, 5].map(page => read(shop, 'selling-report', { ...query, page, limit: 1 })),
    );
    return pages.flatMap(({ data }) => data.map((line: { item_id: number }) => line.item_id));
  };
  const newest = await pagesOf({});
  // These are ids of lines, not of sales: rice and coffee are the two lines of the first sale.
  const [third, second, rice, coffee] = newest;
  // If lines that tie had no fixed order, one could turn up on two pages and another on none.
  expect(new Set(newest).size).toBe(4);
  // Doña Rosa sorts before Walk-in Customer. Within each name the lines tie, so this also checks
  // the order among equals.
  expect(await pagesOf({ sortOrder: 'asc', sortBy: 'customer_name' })).toEqual([rice, coffee, second, third]);
  expect(await pagesOf({ sortBy: 'order_id' })).toEqual(newest);
  const { owner, company_id } = shop;
  // An unknown direction is an error and does not fall back to the default. The request bypasses
  // read because the status matters here.
  const refused = await owner.get(`${REPORTS}/selling-report?company_id=${company_id}&sortOrder=sideways`);
  expect(refused).toMatchObject({ status: 500, body: { message: 'Failed to retrieve selling report' } });
});

/**
 * The value is unknown in type so that numbers, text and blanks can all be sent as they are.
 */
const rule = (field: string, operator: string, value: unknown) => ({ field, operator, value });

test('the selling report is narrowed by month, place, text and rules', async () => {
  const shop = await aShopWithSales();
  const { terminal_id, location_id } = shop;
  const [first, second, third] = shop.sales;
  const { data } = await read(shop, 'selling-report');
  // Invoice numbers are taken from the unfiltered report, since the test does not choose them
  // itself.
  const invoiceOf = (sale?: number) =>
    data.find((line: { order_id: number }) => line.order_id === sale).invoice_number;
  const rules = (...list: object[]) => ({ advanced_filters: JSON.stringify(list) });
  // A sale is expected once for each of its lines that match, hence first twice. Search and text
  // rules ignore case and accents, so cafe finds Café. A percent sign matches any text in the
  // search (can%lled finds CANCELLED) but not in an equals rule. Filters that are no list, and
  // rules with an unknown field, an unknown operator or a blank value, are ignored and do not
  // empty the report.
  const cases: [query: object, sales: (number | undefined)[]][] = [
    [{ month: '2026-01' }, [first, first]],
    [{ month: '2026-02' }, [second]],
    [{ terminal_ids: `${terminal_id}`, location_id: `${location_id}` }, [third, second, first, first]],
    [{ terminal_ids: `${terminal_id + 1}` }, []],
    [{ search: 'cafe' }, [third, first]],
    [{ search: 'DOÑA' }, [first, first]],
    [{ search: invoiceOf(second).toLowerCase() }, [second]],
    [{ search: 'cancel', month: '2026-03' }, [third]],
    [{ search: 'can%lled', month: '2026-03' }, [third]],
    [{ search: "'; DROP" }, []],
    [{ advanced_filters: 'no list' }, [third, second, first, first]],
    [{ advanced_filters: '{"field":"product"}' }, [third, second, first, first]],
    [
      rules(rule('price', 'gte', 1), rule('product', 'like', 'x'), rule('sku', 'equals', ' '), null as never),
      [third, second, first, first],
    ],
    [rules(rule('product', 'contains', 'a'), rule('product', 'contains', 'caf')), [third, first]],
    [rules(rule('product', 'equals', 'Caf')), []],
    [rules(rule('product', 'equals', 'Caf%')), []],
    [rules(rule('product', 'equals', 'CAFE')), [third, first]],
    [rules(rule('customer', 'equals', 'dona rosa')), [first, first]],
    [rules(rule('customer', 'contains', 'rosa')), [first, first]],
    [rules(rule('status', 'contains', 'completed')), [second, first, first]],
    [rules(rule('paymentStatus', 'equals', 'pending')), []],
    [rules(rule('quantity', 'gte', 2), rule('quantity', 'lte', '3')), [third, first]],
    [rules(rule('quantity', 'equals', 3), rule('quantity', 'gte', 2)), [third, second, first]],
    [rules(rule('quantity', 'gte', 2), rule('quantity', 'equals', 1)), [first]],
    [rules(rule('total', 'gte', 'abc'), rule('total', 'gte', '10000')), [third]],
    [
      rules(rule('invoice', 'equals', 'none'), rule('invoice', 'equals', invoiceOf(second).toLowerCase())),
      [second],
    ],
    [
      rules(...Array(12).fill(rule('quantity', 'gte', 1)), rule('quantity', 'gte', 5)),
      [third, second, first, first],
    ],
  ];
  // From newest to oldest the quantities are 2, 5, 3 and 1. A lower and an upper bound apply
  // together: 2 to 3 leaves the third sale and the rice of the first. Between equals and a bound
  // the later rule counts, so equals 3 followed by gte 2 gives 2, 5 and 3. After twelve rules the
  // thirteenth has no effect; otherwise gte 5 would leave the second sale alone.
  for (const [query, sales] of cases) {
    const report = await read(shop, 'selling-report', query);
    expect(
      report.data.map((line: { order_id: number }) => line.order_id),
      JSON.stringify(query),
    ).toEqual(sales);
    // The total must follow the same filter as the lines. All cases fit on one page, so both
    // numbers are equal.
    expect(report.pagination.totalItems).toBe(sales.length);
  }
});

test('the stock reports list products that are low or out of stock', async () => {
  const shop = await aShop({
    products: [
      { name: 'Arroz', stock: 60 },
      { name: 'Café', stock: 30 },
      { name: 'Sal', stock: 0 },
      { name: 'Viejo', stock: 5 },
    ],
  });
  const { owner, location_id, products } = shop;
  const [rice, coffee, salt, old] = products;
  const reserve = (product_id: number | undefined, quantity: number) => ({
    product_id,
    location_id,
    quantity,
  });
  // Available are then 60 - 15 = 45 of rice, 30 - 15 = 15 of coffee and 0 - 5 = -5 of salt.
  await owner.put('/api/reserved-quantities', {
    reserved_quantities: [reserve(rice, 15), reserve(coffee, 15), reserve(salt, 5)],
  });
  // Viejo has little stock too, so it would show up in the reports below if deleted products were
  // counted.
  await db.run('UPDATE products SET deleted_at = ? WHERE product_id = ?', ['2026-12-01 10:00:00', old]);
  const cellar = (await owner.post('/api/locations', { name: 'Bodega' })).body.data;

  // Rice with 45 available is not low enough to be listed. A shortage stays visible here as a
  // negative number.
  expect((await read(shop, 'critical-stock-levels')).data).toMatchObject([
    {
      product: { name: 'Café', category: null },
      total_quantity: 30,
      available_quantity: 15,
      status: 'Critical',
    },
    { product: { name: 'Sal' }, reserved_quantity: 5, available_quantity: -5, status: 'Out of Stock' },
  ]);
  // The sums are 60 + 30 + 0 = 90 and 15 + 15 + 5 = 35, and 90 - 35 = 55 includes the -5 of the
  // salt. A location without any stock rows still gets its line of zeros.
  expect((await read(shop, 'stock-summary')).data).toMatchObject([
    {
      location_name: 'Counter',
      total_products: 3,
      total_quantity: 90,
      total_reserved: 35,
      available_quantity: 55,
    },
    { location_name: 'Bodega', total_products: 0, total_quantity: 0, available_quantity: 0 },
  ]);
  const alerts = (await read(shop, 'zero-quantity-alerts')).data;
  expect(alerts).toMatchObject([
    { location: { name: 'Bodega' }, total_zero_products: 3 },
    { location: { name: 'Counter' }, total_zero_products: 1 },
  ]);
  // A product that was never stocked at a location counts as zero there, so it has no inventory
  // row to point to.
  expect(alerts[0].products[0]).toMatchObject({
    inventory_id: null,
    product: { name: 'Arroz' },
    last_updated: null,
  });
  // Unlike in the critical stock report, the available quantity stops at 0 here and does not go
  // down to -5.
  expect(alerts[1].products[0]).toMatchObject({
    product: { name: 'Sal' },
    reserved_quantity: 5,
    available_quantity: 0,
  });

  const atCellar = { location_ids: `${cellar.location_id}` };
  // The critical report needs an inventory row, and the cellar has none, while the alerts list it
  // with all its products.
  expect((await read(shop, 'critical-stock-levels', atCellar)).data).toEqual([]);
  expect((await read(shop, 'zero-quantity-alerts', atCellar)).data).toHaveLength(1);
  // Another company gets no rows, even with the keys of this one.
  const stranger = { owner: await anOwner(), company_id: shop.company_id };
  expect((await read(stranger, 'zero-quantity-alerts', atCellar)).data).toEqual([]);
  expect((await read(stranger, 'stock-summary')).data).toEqual([]);
});

test('the supplier report compares stock and sales, in the units of the stock', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Huevos', stock: 40 }, { name: 'Pan' }] });
  const { owner, company_id, location_id, products } = shop;
  const [eggs = 0, bread = 0] = products;
  const nothing = { message: 'No supplier supply data found for the selected filters.', data: [] };
  expect(await read(shop, 'supplier-supply-analysis')).toMatchObject(nothing);

  const { supplier_id } = (await owner.post('/api/suppliers', { name: 'Don Luis' })).body.data;
  const now = '2026-01-01 00:00:00';
  for (const product of [eggs, bread]) {
    // The inner array fills the single placeholder with a whole row of values.
    await db.run(
      'INSERT INTO supplier_products (company_id, supplier_id, product_id, created_at, updated_at) VALUES (?)',
      [[company_id, supplier_id, product, now, now]],
    );
  }
  const { sale_id } = (await shop.sell(eggs, 2)).body.data.sale;
  // This unpaid sale takes an egg from the stock but is not counted as sold.
  await shop.sell(eggs, 1, { payment_status: 'PENDING', client_id: shop.client_id });
  // Makes the sale one of two trays of twelve.
  await db.run('UPDATE pos_sale_items SET presentation_equivalence_units = 12 WHERE sale_id = ?', [sale_id]);
  // Without stock and without sales the bread drops out, which leaves one product for the
  // supplier.
  await db.run('UPDATE inventory SET quantity = 0 WHERE product_id = ?', [bread]);

  // The stock is 40 - 2 - 1 = 37, as the change of units above does not touch it. Sold are 2 trays
  // × 12 = 24, and 37 + 24 = 61.
  const { data } = await read(shop, 'supplier-supply-analysis', { location_id: `${location_id}` });
  expect(data).toMatchObject([
    {
      supplier: { name: 'Don Luis' },
      total_products: 1,
      total_quantity_supplied: 37 + 24,
      products: [{ product: { name: 'Huevos' }, location: { name: 'Counter' }, total_supplied: 61 }],
    },
  ]);
  // One hour of tolerance is less than the five hours between local time and UTC, so a date read
  // in the wrong zone would fail.
  expect(Math.abs(Date.now() - Date.parse(data[0].products[0].last_supply_date))).toBeLessThan(3_600_000);
  expect(await read(shop, 'supplier-supply-analysis', { location_id: `${location_id + 1}` })).toMatchObject(
    nothing,
  );
});

test('reports need the permission and a company, and leave one log entry', async () => {
  const owner = await anOwner();
  // A page beyond the end is no error: the page number comes back as asked, with no data.
  expect(await owner.get(`${REPORTS}/purchase-report?company_id=1&page=3&limit=25`)).toMatchObject({
    status: 200,
    body: { data: [], pagination: { currentPage: 3, totalPages: 0, itemsPerPage: 25 } },
  });
  for (const report of [
    'selling-report',
    'critical-stock-levels',
    'stock-summary',
    'zero-quantity-alerts',
    'supplier-supply-analysis',
    'product-purchase-analysis',
    'purchase-report',
  ]) {
    expect(await owner.get(`${REPORTS}/${report}`)).toMatchObject({
      status: 400,
      body: { success: false, message: 'Company ID is required' },
    });
  }
  await owner.get(`${REPORTS}/selling-report?company_id=1`);
  // This owner has asked for the selling report twice, and the request refused for its missing
  // company left no entry.
  expect(await Log.count({ user_id: owner.user.user_id, entity_type: 'report_selling' })).toBe(1);
  await owner.post('/api/roles', { name: 'guard', permissions: ['profile.read'] });
  const guard = await aColleague(owner, 'guard');
  // The company id is given, so the refusal can only come from the missing permission.
  expect((await guard.get(`${REPORTS}/selling-report?company_id=1`)).status).toBe(403);
});
