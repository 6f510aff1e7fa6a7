/*
 * Checks what the dashboard reports as sold, earned and received, per day, register session,
 * terminal and location. Most tests open a shop of their own, make sales and payments through the
 * HTTP API and compare the reply of the stats route with amounts worked out by hand; two call the
 * parsers of periods and id lists directly. Where a test needs a past date or a lost link, it
 * rewrites the rows in the database after the requests that created them. The rule behind many
 * figures is that a sale belongs to the day and session that made it, and a payment to those that
 * received it.
 */
import { afterAll, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Log } from '../../server/model/log.ts';
import { parsePeriod } from '../../server/services/reports/reportPeriod.ts';
import { parseIdList } from '../../server/services/reports/reportScope.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { freezeClock } from '../support/clock.ts';
import { upgradePayments } from '../support/earlierPayments.ts';
import { aSale } from '../support/sales.ts';
import { aColleague, anOwner, type Person } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const STATS = '/api/dashboard/admin/stats';
// The clock has to be frozen before `today` is read on the next line, because later requests are
// expected to fall on that same business day.
freezeClock(afterAll);
const today = formatBusinessDateTime().slice(0, 10);
/**
 * Needs no more of a shop than its owner, so a test can pass another signed-in person as `{ owner:
 * person }`. The status is not looked at; a refused request shows up as data that does not match.
 */
const statsOf = async ({ owner }: Pick<OpenShop, 'owner'>, query = '') =>
  (await owner.get(`${STATS}?${query}`)).body.data;

// Dates that do not exist roll over: February 2026 has 28 days, so its 30th becomes 2 March, and
// month 13 of 2026 becomes January 2027. A date without padded digits is ignored in favour of
// today, and a range that ends before it starts shrinks to its first day. In the last row the
// month alone fixes start and end, while the given date comes back as the selected one without
// rolling over.
test.each([
  [{}, today, today, today],
  [{ type: 'week', date: '2026-2-5' }, today, today, today],
  [{ date: '2026-02-30' }, '2026-03-02', '2026-03-02', '2026-03-02'],
  [
    { type: 'range', startDate: '2026-03-10', endDate: '2026-03-01' },
    '2026-03-10',
    '2026-03-10',
    '2026-03-10',
  ],
  [{ mode: 'range', date: '2026-03-10' }, '2026-03-10', '2026-03-10', '2026-03-10'],
  [{ type: 'month', month: '2026-13' }, '2027-01-01', '2027-01-31', '2027-01-31'],
  [{ type: 'month', month: '2026-02', date: '2026-02-30' }, '2026-02-01', '2026-02-28', '2026-02-30'],
])('%j covers the days from %s to %s', (query, startDate, endDate, selectedDate) => {
  expect(parsePeriod(query)).toMatchObject({ startDate, endDate, selectedDate });
});

test('an invalid month is refused, and a missing one means the current month', async () => {
  const { user, get } = await anOwner();
  const report = `/api/reports/selling-report?company_id=${user.company_id}`;
  for (const path of [`${STATS}?type=month`, '/api/dashboard/admin/shift-stats?type=month', report]) {
    // The first two have the wrong layout and the third lacks the leading zero. The slash and the
    // space are the reason for encoding the value in the request.
    for (const month of ['11/2026', 'noviembre 2026', '2026-1']) {
      const refused = { status: 400, body: { message: 'Invalid month' } };
      expect(await get(`${path}&month=${encodeURIComponent(month)}`)).toMatchObject(refused);
    }
    // An empty value passes the check that refused the texts above, so it counts as missing and
    // not as malformed.
    expect(await get(`${path}&month=`)).toMatchObject({ status: 200 });
  }
});

test('a list of ids is read from every form that a query can have', () => {
  // Texts, arrays and single numbers are joined in the order given. `abc`, -2 and `undefined` drop
  // out, 4.7 is cut to 4, and the repeated 3 keeps its first position, which leaves 3, 4, 1, 2.
  expect(parseIdList('3,abc,-2,3, 4.7', ['1', 2], 3, undefined)).toEqual([3, 4, 1, 2]);
});

test('the dashboard of a day tells what was sold, earned and received, by whom and how', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Arroz', price: 1000, cost: 600 },
      { name: 'Café', price: 5000, cost: 3000 },
    ],
  });
  const { owner, cash, card, terminal_id, location_id, session_id, products } = shop;
  const [rice = 0, coffee = 0] = products;
  const paid = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
  // Paid in two parts, so that the profit of one sale has to be split between two methods.
  await shop.sell(rice, 5, { payments: [paid(cash, 3000), paid(card, 2000)] });
  await shop.sell(coffee, 1);
  await shop.sell(rice, 1, { payment_status: 'PENDING', client_id: shop.client_id });
  // This sale is cancelled on the next line: its 10,000 must be missing from the amounts below,
  // although it still counts in `totalOrders`.
  const cancelled = await shop.sell(coffee, 2);
  await owner.post(`/api/pos-sales/${cancelled.body.data.sale.sale_id}/cancel`);

  const stats = await statsOf(shop, `sessionId=${session_id}`);
  // Sold: 5 × 1000 + 5000 + 1000 = 11,000. Earned: 5 × 400 + 2000 + 400 = 4400. The quantity is 5
  // + 1 + 1 = 7. `totalOrders` is 4 at the top because it includes the cancelled sale, but 3
  // within the day and for the cashier, where that sale is left out.
  expect(stats).toMatchObject({
    totalProducts: 2,
    totalOrders: 4,
    salesAmount: 11_000,
    profitAmount: 4400,
    openShiftsCount: 1,
    salesByDay: [{ day: today, salesAmount: 11_000, totalOrders: 3, totalQuantity: 7, profit: 4400 }],
    salesByCashier: [{ cashier_name: owner.user.full_name, total_sales: 3, total_sold: 11_000 }],
    topProducts: [
      { product_name: 'Arroz', sku: 'N/A', total_quantity: 6, total_revenue: 6000, total_sales: 2 },
      { product_name: 'Café', total_quantity: 1, total_profit: 2000 },
    ],
  });
  // The profit is divided among the payments in proportion; the sale on credit has none.
  const methods = [
    { payment_method_name: 'Efectivo', total_sales: 2, total_received: 8000, total_profit: 3200 },
    { payment_method_name: 'Tarjeta', total_sales: 1, total_received: 2000, total_profit: 800 },
  ];
  // The first sale earned 2000, of which cash gets 3000/5000, or 1200, and the card 800. Cash also
  // gets the 2000 of the coffee, which makes 3200. The 400 earned on credit are missing, so the
  // two profits add up to 4000 and not to 4400.
  expect(stats.salesByPaymentMethod).toMatchObject(methods);
  expect(stats.shiftSalesByPaymentMethod).toMatchObject(methods);
  const { body } = await owner.get(`/api/dashboard/admin/shift-stats?sessionId=${session_id}`);
  const { shiftSalesByPaymentMethod, shiftSalesByCashier } = stats;
  // `toEqual` also fails on extra fields, so this route has to return these two lists and nothing
  // else, with the same figures as the full stats.
  expect(body.data).toEqual({ shiftSalesByPaymentMethod, shiftSalesByCashier });
  // Sales on credit count as sold in the session, although no money was received.
  const sold = { total_sales: 3, total_sold: 11_000, total_profit: 4400 };
  expect(shiftSalesByCashier).toMatchObject([sold]);
  const shift = { session_id, status: 'OPEN', ...sold };
  expect(stats.shiftTimelineToday).toMatchObject([shift]);

  expect(await statsOf(shop, `terminal_ids=${terminal_id}&location_ids=${location_id}`)).toMatchObject({
    salesAmount: 11_000,
  });
  // A terminal id that made none of these sales empties the amounts and the sessions, but
  // `totalOrders` stays at 4: that count is not narrowed by terminal.
  expect(await statsOf(shop, `terminal_ids=${terminal_id + 1}`)).toMatchObject({
    salesAmount: 0,
    openShiftsCount: 0,
    salesByPaymentMethod: [],
    shiftTimeline: [],
    totalOrders: 4,
  });

  // Earlier versions lost the session of a payment when its sale was changed.
  await db.run('UPDATE pos_sale_payments SET session_id = NULL');
  // Has to find the session of each payment again, since the statement above cleared it in the
  // whole table. The lists compared below were read before that, so they show what must come back.
  await upgradePayments();
  const { shiftTimeline } = stats;
  expect(await statsOf(shop, `sessionId=${session_id}`)).toMatchObject({
    ...{ shiftSalesByPaymentMethod, shiftSalesByCashier, shiftTimeline },
  });
});

test('money counts on the day that received it, and a sale in the session that made it', async () => {
  const shop = await anOpenShop({ products: [{ price: 10_000, cost: 6000 }] });
  const { owner, cash, terminal_id, session_id } = shop;
  const { body } = await shop.sell(shop.products[0] ?? 0, 1, { payment_status: 'PENDING' });
  const { sale_id } = body.data.sale;
  const settle = (amount: number) =>
    owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { payments: [{ payment_method_id: cash, amount }] });
  await settle(4000);
  // The first 4000 were taken while this session was open; closing it lets the remaining 6000 fall
  // into another session of the same terminal.
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  await db.run("UPDATE pos_register_sessions SET opened_at = '2026-03-10 08:00:00' WHERE session_id = ?", [
    session_id,
  ]);
  await db.run("UPDATE pos_sales SET sale_date = '2026-03-10 09:00:00' WHERE sale_id = ?", [sale_id]);
  // Selects by sale and not by payment, so it must run before the second `settle`. Otherwise the
  // 6000 would move to 10 March too, and today would show no money received.
  await db.run("UPDATE pos_sale_payments SET received_at = '2026-03-10 09:00:00' WHERE sale_id = ?", [
    sale_id,
  ]);
  await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  await settle(6000);

  const then = await statsOf(shop, 'date=2026-03-10');
  expect(then).toMatchObject({ salesAmount: 10_000, salesByPaymentMethod: [{ total_received: 4000 }] });
  // The number of open sessions does not depend on the selected date.
  expect(then).toMatchObject({ openShiftsCount: 1, now: expect.stringContaining(today) });
  // The session shows the full 10,000 and its profit of 4000, although no more than 4000 had been
  // received by then.
  expect(then.shiftTimeline).toMatchObject([{ session_id, total_sold: 10_000, total_profit: 4000 }]);
  const now = await statsOf(shop);
  // Today received 6000 without a sale, so the money carries no profit: the 4000 earned already
  // count in the session that made the sale. The new session is listed even though it sold
  // nothing.
  expect(now).toMatchObject({
    salesAmount: 0,
    salesByPaymentMethod: [{ total_received: 6000, total_profit: 0 }],
    shiftTimeline: [{ total_sales: 0, total_sold: 0 }],
  });
});

/** A shop with a credit sale of 10,000, of which 4,000 were paid at another location. */
async function aShopWithTwoCounters() {
  const shop = await anOpenShop({ products: [{ price: 10_000, cost: 6000 }] });
  const { owner, company_id, cash, client_id } = shop;
  const { location_id } = await Location.create({ company_id, name: 'Bodega' });
  const { body } = await owner.post('/api/pos-cash/terminals', {
    ...{ location_id, terminal_name: 'Caja 2' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  const { terminal_id } = body.data;
  const opening = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  // Sold at the first counter, whose session stays open next to the one just opened.
  const lent = await shop.sell(shop.products[0] ?? 0, 1, { payment_status: 'PENDING', client_id });
  // Naming the terminal here is what sends the 4000 to the second counter instead of the one that
  // made the sale.
  await owner.post(`/api/pos-cash/sales/${lent.body.data.sale.sale_id}/settle`, {
    ...{ terminal_id, payments: [{ payment_method_id: cash, amount: 4000 }] },
  });
  const { session_id } = opening.body.data.session;
  // What the stats must show when narrowed to the second counter: money without a sale, and a
  // session that is listed with nothing sold.
  const received = {
    salesAmount: 0,
    openShiftsCount: 1,
    salesByPaymentMethod: [{ total_received: 4000 }],
    shiftSalesByPaymentMethod: [{ total_received: 4000 }],
    shiftTimeline: [{ session_id, total_sold: 0 }],
  };
  return { shop, other: { location_id, terminal_id, session_id, received } };
}

test('money counts at the terminal whose register took it, and a sale where it was made', async () => {
  const { shop, other } = await aShopWithTwoCounters();
  const ofSession = `sessionId=${other.session_id}`;
  // The terminal and the session in this query do not belong together. The sale is found by its
  // terminal, but the 4000 lie in a session of the other one, so both payment lists are empty.
  expect(await statsOf(shop, `terminal_ids=${shop.terminal_id}&${ofSession}`)).toMatchObject({
    ...{ salesAmount: 10_000, salesByPaymentMethod: [], shiftSalesByPaymentMethod: [] },
  });
  expect(await statsOf(shop, `terminal_ids=${other.terminal_id}&${ofSession}`)).toMatchObject(other.received);
});

test.each([
  ['moved to another location', 'put'],
  ['deleted', 'delete'],
] as const)('money stays at the place where it came in when the terminal is %s', async (_, change) => {
  const { shop, other } = await aShopWithTwoCounters();
  const { owner, location_id } = shop;
  const ofSession = `sessionId=${other.session_id}`;
  // Closed before the terminal is changed, which is why `openShiftsCount` is expected to be 0
  // instead of 1 further down.
  await owner.post(`/api/pos-cash/sessions/${other.session_id}/close`);
  const path = `/api/pos-terminals/${other.terminal_id}`;
  // Both methods get the same form; the new location matters for `put`. Checking the status keeps
  // a refused change from passing as money that stayed in place.
  expect((await owner[change](path, { location_id })).status).toBe(200);
  const received = { ...other.received, openShiftsCount: 0 };
  expect(await statsOf(shop, `location_ids=${other.location_id}&${ofSession}`)).toMatchObject(received);
  // After `put` the terminal belongs to this location, yet the 4000 it took earlier must not
  // appear here.
  expect(await statsOf(shop, `location_ids=${location_id}&${ofSession}`)).toMatchObject({
    ...{ salesAmount: 10_000, salesByPaymentMethod: [], shiftSalesByPaymentMethod: [] },
  });
});

test('a register session counts all that it sold, whatever date and place the sales have', async () => {
  const { shop, other } = await aShopWithTwoCounters();
  const { owner, session_id, products } = shop;
  // Returns the path of the new sale, so that the result can be handed straight to `put`.
  const sell = async (more?: object) =>
    `/api/pos-sales/${(await shop.sell(products[0] ?? 0, 1, more)).body.data.sale.sale_id}`;
  await sell({ sale_date: '2026-01-10 09:00:00' });
  await owner.put(await sell(), { sale_date: '2026-01-11' });
  await owner.put(await sell(), { location_id: shop.location_id, terminal_id: other.terminal_id });
  // Four sales of 10,000 belong to the session: the one on credit and the three above. Two of them
  // are dated in January, so today's `salesAmount` is 20,000. By payment method there are three
  // sales and 30,000, because the 4000 paid on credit went into the session of the other counter.
  // The empty object stands for that second session, as the lengths of the lists must match.
  expect(await statsOf(shop, `sessionId=${session_id}`)).toMatchObject({
    salesAmount: 20_000,
    shiftSalesByCashier: [{ total_sales: 4, total_sold: 40_000, total_profit: 16_000 }],
    shiftSalesByPaymentMethod: [{ total_sales: 3, total_received: 30_000, total_profit: 12_000 }],
    shiftTimeline: [{ session_id, total_sales: 4, total_sold: 40_000, total_profit: 16_000 }, {}],
  });
});

test('the profit of a session is rounded once, whatever dates its sales have', async () => {
  const shop = await anOpenShop({ products: [{ price: 1, cost: 0.67 }] });
  const saleItems = [{ product_id: shop.products[0], quantity: 0.5, unit_price: 1 }];
  const sale = { saleItems, total_amount: 0.5 };
  await shop.sell(shop.products[0] ?? 0, 1, sale);
  await shop.sell(shop.products[0] ?? 0, 1, { ...sale, sale_date: '2026-01-10 09:00:00' });
  // Each sale earns 0.5 − 0.5 × 0.67 = 0.165, and the two together 0.33. Rounding per date before
  // adding would give 0.17 + 0.17 = 0.34.
  expect((await statsOf(shop)).shiftTimeline).toMatchObject([{ total_sold: 1, total_profit: 0.33 }]);
});

test('the payment methods of a sale share its profit, even if the clock was changed in between', async () => {
  const shop = await anOpenShop({ products: [{ price: 10_000, cost: 6000 }] });
  const payments = [shop.cash, shop.card].map(payment_method_id => ({ payment_method_id, amount: 5000 }));
  const { body } = await shop.sell(shop.products[0] ?? 0, 1, { payments });
  // Puts both payments before the sale they pay for, as happens when the clock is set forward
  // between the two steps.
  await db.run("UPDATE pos_sale_payments SET received_at = '2026-01-10 09:00:00' WHERE sale_id = ?", [
    body.data.sale.sale_id,
  ]);
  const { shiftSalesByPaymentMethod } = await statsOf(shop, `sessionId=${shop.session_id}`);
  // The sale earned 4000 and the methods paid 5000 each, so each gets half.
  expect(shiftSalesByPaymentMethod).toMatchObject([{ total_profit: 2000 }, { total_profit: 2000 }]);
});

test('the totals of locations and terminals add up to those of the shop, also with a deleted terminal', async () => {
  const { shop, other } = await aShopWithTwoCounters();
  const { owner, location_id, terminal_id, products } = shop;
  const { body } = await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Caja 3' });
  const lent = { terminal_id: body.data.terminal_id, payment_status: 'PENDING' };
  await owner.post('/api/pos-sales', aSale(shop, lent));
  await owner.delete(`/api/pos-terminals/${body.data.terminal_id}`);
  // The unit price overrides that of the product. With sales of 10,000, 2000 and 500, a total
  // tells which of them were counted.
  const line = { product_id: products[0], quantity: 1, unit_price: 500 };
  const payments = [{ payment_method_id: shop.cash, amount: 500 }];
  await owner.post('/api/pos-sales', aSale(shop, { saleItems: [line], payments }));
  const sold = async (query: string) => {
    const { salesAmount, shiftTimeline } = await statsOf(shop, query);
    return [salesAmount, shiftTimeline.length];
  };
  expect(await sold('')).toEqual([12_500, 2]);
  // The 2000 sold at the deleted terminal still belong to the location, so the amount equals that
  // of the whole shop. The session of the second counter drops out.
  expect(await sold(`location_ids=${location_id}`)).toEqual([12_500, 1]);
  // The two filters add up instead of narrowing each other. The second location sold nothing, and
  // the first terminal brings its 10,000 and its session; the 2000 and the 500 were not made at
  // that terminal.
  expect(await sold(`location_ids=${other.location_id}&single_terminal_ids=${terminal_id}`)).toEqual([
    10_000, 2,
  ]);
  // The location already accounts for the full 12,500, so the second terminal adds its session and
  // no amount.
  expect(await sold(`location_ids=${location_id}&single_terminal_ids=${other.terminal_id}`)).toEqual([
    12_500, 2,
  ]);
});

test('dashboard, selling report and list of orders agree, also for a user of one place', async () => {
  const { shop, other } = await aShopWithTwoCounters();
  const { owner, company_id } = shop;
  const permissions = ['dashboard.read', 'reports.read', 'posTerminals.read', 'posOrders.read'];
  await owner.post('/api/roles', { name: 'seller', permissions });
  const seller = await aColleague(owner, 'seller', { location_id: other.location_id });
  const figuresFor = async (person: Person, query: string) => {
    const stats = await statsOf({ owner: person }, query);
    const report = `/api/reports/selling-report?company_id=${company_id}&${query}`;
    const [lines, orders] = [await person.get(report), await person.get(`/api/pos-sales?${query}`)];
    return [stats.salesAmount, stats.openShiftsCount, lines.body.data.length, orders.body.data.length];
  };
  // The seller is assigned to the second location but gets the same figures as the owner. Without
  // a filter that is one sale and two open sessions; with the second location chosen, no sale and
  // one session.
  for (const person of [owner, seller]) {
    expect(await figuresFor(person, '')).toEqual([10_000, 2, 1, 1]);
    expect(await figuresFor(person, `location_id=${other.location_id}`)).toEqual([0, 1, 0, 0]);
  }
});

test('repeated dashboard requests leave one log entry, and users without the permission get 403', async () => {
  const owner = await anOwner();
  await owner.get(STATS);
  await owner.get(STATS);
  // The owner is new, so the single entry can come from nothing but the two requests above.
  expect(await Log.count({ user_id: owner.user.user_id, entity_type: 'dashboard' })).toBe(1);
  await owner.post('/api/roles', { name: 'guard', permissions: ['profile.read'] });
  const guard = await aColleague(owner, 'guard');
  expect((await guard.get(STATS)).status).toBe(403);
});

test('the dashboard lists stock movements, categories and suppliers', async () => {
  const shop = await anOpenShop({ products: [{}, {}] });
  const { owner, company_id, location_id, products } = shop;
  const [rice = 0, beans = 0] = products;
  const category = (await owner.post('/api/categories', { name: 'Granos' })).body.data;
  await owner.post('/api/categories', { name: 'Aseo' });
  await owner.put(`/api/products/${rice}`, { category_id: category.category_id });
  const supplier = (await owner.post('/api/suppliers', { name: 'Don Luis' })).body.data;
  // The link is written straight to the table. The inner array fills the one placeholder with the
  // five values of the row.
  await db.run(
    'INSERT INTO supplier_products (company_id, supplier_id, product_id, created_at, updated_at) VALUES (?)',
    [[company_id, supplier.supplier_id, beans, '2026-01-01 00:00:00', '2026-01-01 00:00:00']],
  );
  await shop.sell(beans, 2);
  // Must come after the sale, because the request below asks for one movement and expects this
  // one.
  await owner.post('/api/stockMovements', {
    product_id: rice,
    location_id,
    quantity: 3,
    movement_type: 'IN',
    reference_type: 'ADJUSTMENT',
  });

  const read = async (list: string) => (await owner.get(`/api/dashboard/${list}`)).body.data;
  const { recentStockMovements } = await read('recent-activities?limit=1');
  expect(recentStockMovements).toMatchObject([
    { movementType: 'IN', quantity: 3, createdBy: owner.user.full_name, type: 'stock_movement' },
  ]);
  // The parsed time has to lie within an hour of now, so a time written for a zone several hours
  // away would fail.
  expect(Math.abs(Date.now() - Date.parse(recentStockMovements[0].createdAt))).toBeLessThan(3_600_000);
  // The beans have no category and are left out of the total, so one product makes up 100.0
  // percent. A category without products is still listed.
  expect(await read('category-distribution')).toMatchObject({
    distribution: [
      { categoryName: 'Granos', productCount: 1, percentage: '100.0' },
      { categoryName: 'Aseo', productCount: 0, percentage: '0.0' },
    ],
    totalProducts: 1,
  });
  // The sale counts for the supplier through the link inserted above: two units of beans brought
  // in 2000.
  expect(await read('supplier-contribution')).toMatchObject({
    contribution: [{ supplierName: 'Don Luis', orderCount: 1, percentage: '100.0', revenue: 2000 }],
    totalOrders: 1,
  });
});
