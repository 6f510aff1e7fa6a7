/*
 * Checks through the HTTP API how the money of a sale is divided between an inventory fund, which
 * recovers the cost of the goods, and a profit fund, which takes the rest or bears the loss. Tests
 * set up a shop, open a cash cycle, sell, and compare balances or movements per cycle; a sale of
 * 100 with a cost of 60 gives [60, 40]. The order of opening, selling and closing decides which
 * cycle the money belongs to. Some tests write straight to the models to create wrong times,
 * inactive funds or unbooked sales.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Company } from '../../server/model/access/company.ts';
import { CashFund } from '../../server/model/cash/cashFund.ts';
import { RegisterSession } from '../../server/model/cash/registerSession.ts';
import { SalePayment } from '../../server/model/cash/salePayment.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { createCashSale } from '../../server/services/sales/cashSaleService.ts';
import { freezeClock } from '../support/clock.ts';
import { upgradePayments } from '../support/earlierPayments.ts';
import type { Reply } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';

async function open(shop: OpenShop): Promise<number> {
  const { terminal_id } = shop;
  const { body } = await shop.owner.post(`${CASH}/operational-cycles/open`, { terminal_id });
  return body.data.cycle_id;
}

/**
 * Hands back the pending reply without checking its status, so a test can start the closing and
 * await it later.
 */
const close = (shop: OpenShop, cycle: number) =>
  shop.owner.post(`${CASH}/operational-cycles/${cycle}/close`, {});

/** Balances of the inventory fund and the profit fund in a cash cycle. */
async function fundsOf(shop: OpenShop, cycle: number): Promise<number[]> {
  // The rows keep the order of the reply, and every expected pair relies on inventory first and
  // profit second. Reading is not neutral: with unbooked sales waiting, two reads in a row can
  // give different balances.
  const { body } = await shop.owner.get(`${CASH}/fund-balances?operational_cycle_id=${cycle}`);
  return body.data.map((fund: { balance: number }) => fund.balance);
}

/** Fund movements of a cash cycle, the oldest first. */
async function movementsOf(shop: OpenShop, cycle: number): Promise<string[]> {
  const { body } = await shop.owner.get(`${CASH}/fund-movements?operational_cycle_id=${cycle}`);
  // The endpoint lists the newest movement first. toReversed makes a reversed copy, so the
  // expected lists can be written in booking order.
  const rows: Record<string, unknown>[] = body.data.toReversed();
  // One string per row, such as "inventory IN 42 Efectivo", checks fund, direction, amount and
  // payment method at once.
  return rows.map(row => `${row.fund_code} ${row.movement_type} ${row.amount} ${row.payment_method_name}`);
}

/** A shop with one product at a price of 100. */
const aStall = (cost: number) => anOpenShop({ products: [{ price: 100, cost, stock: 100 }] });
/**
 * The extra fields go along with the sale, for example payments, a payment status, or other sale
 * items that take the place of the default line.
 */
const sellOne = (shop: OpenShop, more?: object) => shop.sell(shop.products[0] as number, 1, more);

// Each payment is divided in the ratio of cost to price: with a cost of 60, the 70 in cash gives
// 42 and 28. With a cost of 120 the inventory still gets 120 and the profit fund pays the missing
// 20. A cost of 0 leaves no inventory movement. In the last case the cash shares add up to 33.34,
// a cent more than the payment, because the total of 50 in each fund must come out exactly.
test.each([
  {
    cost: 60,
    payments: [70, 30],
    movements: [
      'inventory IN 42 Efectivo',
      'inventory IN 18 Tarjeta',
      'profit IN 28 Efectivo',
      'profit IN 12 Tarjeta',
    ],
  },
  { cost: 120, payments: [100], movements: ['inventory IN 120 Efectivo', 'profit OUT 20 Efectivo'] },
  { cost: 0, payments: [100], movements: ['profit IN 100 Efectivo'] },
  {
    cost: 50,
    payments: [33.33, 66.67],
    movements: [
      'inventory IN 16.67 Efectivo',
      'inventory IN 33.33 Tarjeta',
      'profit IN 16.67 Efectivo',
      'profit IN 33.33 Tarjeta',
    ],
  },
])('a sale of 100 that cost $cost, paid with $payments, is split between the funds', async sale => {
  const shop = await aStall(sale.cost);
  const cycle = await open(shop);
  const methods = [shop.cash, shop.card];
  // The position picks the method: the first amount is paid in cash, the second by card. A case
  // can therefore have two payments at most.
  const payments = sale.payments.map((amount, index) => ({ payment_method_id: methods[index], amount }));
  expect((await sellOne(shop, { payments })).status).toBe(201);
  expect(await movementsOf(shop, cycle)).toEqual(sale.movements);
});

// The cost share of one payment of 0.02 is 0.013. Rounded one by one, ten such shares would give
// 0.10 instead of 0.13, so the rounding has to be carried across the payments.
test('the payments of ten guests reach the funds exactly, to the cent', async () => {
  const shop = await aStall(0.13);
  // Amounts of a few cents need a currency that has them. In the credit test below, a price of
  // 3986.5 is owed as 3987 pesos.
  await Company.update({ currency: 'USD' }, { company_id: shop.company_id });
  const cycle = await open(shop);
  const payments = Array(10).fill({ payment_method_id: shop.cash, amount: 0.02 });
  const line = { product_id: shop.products[0], quantity: 1, unit_price: 0.2 };
  expect((await sellOne(shop, { payments, saleItems: [line] })).status).toBe(201);
  expect(await fundsOf(shop, cycle)).toEqual([0.13, 0.07]);
});

test('the cash movements of a sale describe their purpose', async () => {
  // A cost above the price of 100 is needed here, because the expected description of the profit
  // movement is the one for a loss.
  const shop = await aStall(120);
  const cycle = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  const { body } = await shop.owner.get(`${CASH}/fund-movements?operational_cycle_id=${cycle}`);
  // This reads the reply unreversed, so the profit movement, booked last, comes first.
  // toMatchObject ignores further fields but still requires exactly two movements. They name the
  // terminal and the user but no register session.
  expect(body.data).toMatchObject([
    { description: `Venta #${sale_id} - pérdida contra utilidad`, category_code: 'sale_profit' },
    {
      description: `Venta #${sale_id} - dinero para recompra de inventario`,
      category_code: 'sale_inventory_recovery',
      source_sale_id: sale_id,
      session_id: null,
      terminal_id: shop.terminal_id,
      created_by: shop.owner.user.user_id,
    },
  ]);
});

test('money counts in one cycle: the one that was open, or the next one while the register stays open', async () => {
  const shop = await aStall(60);
  // Sold before any cycle exists. The register is still open when the first cycle begins, so that
  // cycle takes the money over.
  await sellOne(shop);
  const first = await open(shop);
  expect(await fundsOf(shop, first)).toEqual([60, 40]);
  await sellOne(shop);
  await close(shop, first);
  const second = await open(shop);
  // The second sale was made before the first cycle closed, so it must not be carried into the
  // next one, although the register has stayed open throughout.
  expect(await fundsOf(shop, second)).toEqual([0, 0]);
  await sellOne(shop);
  expect(await fundsOf(shop, second)).toEqual([60, 40]);
  // The first cycle ends with two sales, 2 × 60 and 2 × 40. The third sale leaves it untouched.
  expect(await fundsOf(shop, first)).toEqual([120, 80]);
});

test.each([{ ended: 0 }, { ended: 1 }])(
  'after the clock was put back, sales reach the cycle that is open, and stay there ($ended ended before)',
  async ({ ended }) => {
    // The clock is frozen before the shop is created, so that the cycles and the later jumps start
    // from one controlled time.
    freezeClock();
    const shop = await aStall(60);
    const cycles = [await open(shop)];
    if (ended) {
      await close(shop, cycles[0] as number);
      cycles.push(await open(shop));
    }
    // Five minutes back puts the sale before the opening of the cycles. Choosing a cycle by
    // comparing times would find none, or the wrong one.
    vi.setSystemTime(Date.now() - 300_000);
    const { sale_id } = (await sellOne(shop)).body.data.sale;
    const funds = () => Promise.all(cycles.map(cycle => fundsOf(shop, cycle)));
    // With one ended cycle the money must be in the second, open one; otherwise the single cycle
    // holds it.
    const booked = ended
      ? [
          [0, 0],
          [60, 40],
        ]
      : [[60, 40]];
    expect(await funds()).toEqual(booked);
    // A new payment method, a closed register and a jump of two hours forward are occasions on
    // which the sale could be assigned again. The balances must be the same as before.
    await shop.owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id: shop.card });
    await shop.owner.post(`${CASH}/sessions/${shop.session_id}/close`);
    vi.setSystemTime(Date.now() + 7_200_000);
    expect(await funds()).toEqual(booked);
  },
);

// One time lies long before the cycle and the other long after it, so a comparison of times would
// fail in both directions.
test.each(['2020-01-01 08:00:00', '2035-01-01 08:00:00'])(
  'payments count in the open cash cycle and stay there, even if the clock was wrong (%s)',
  async wrong => {
    const shop = await aStall(60);
    const { owner, terminal_id } = shop;
    // This register is closed before the cycle begins, so its money does not count.
    await sellOne(shop);
    await owner.post(`${CASH}/sessions/${shop.session_id}/close`);
    const first = await open(shop);
    const { session_id } = (await owner.post(`${CASH}/sessions/open`, { terminal_id })).body.data.session;
    // The session belongs to the cycle although its opening time now says otherwise. The sale made
    // next must still count there.
    await RegisterSession.update({ opened_at: wrong }, { session_id });
    const { sale_id } = (await sellOne(shop)).body.data.sale;
    expect(await fundsOf(shop, first)).toEqual([60, 40]);
    // The payment has already been counted when its time is falsified. Neither closing the cycle
    // nor the change of method below may use this time to move it.
    await SalePayment.update({ received_at: wrong }, { sale_id });
    await close(shop, first);
    const second = await open(shop);
    await owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id: shop.card });
    expect([await fundsOf(shop, first), await fundsOf(shop, second)]).toEqual([
      [60, 40],
      [0, 0],
    ]);
  },
);

test('money that is given back leaves the present cycle, and not one that has ended', async () => {
  const shop = await aStall(60);
  const { cash, card } = shop;
  const first = await open(shop);
  const { sale_id } = (await sellOne(shop, { payment_method_id: card })).body.data.sale;
  await close(shop, first);
  const second = await open(shop);
  // Sends the complete new list of payments as pairs of method and amount, together with the
  // quantity. A payment that is left out is thereby replaced or given back.
  const change = (quantity: number, ...payments: [payment_method_id: number, amount: number][]) =>
    shop.owner.put(`/api/pos-sales/${sale_id}`, {
      saleItems: [{ product_id: shop.products[0], quantity, unit_price: 100 }],
      payments: payments.map(([payment_method_id, amount]) => ({ payment_method_id, amount })),
    });
  // The card payment of 100 already belongs to the first cycle. Only the additional 100 in cash is
  // new, and it counts in the second.
  await change(2, [cash, 100], [card, 100]);
  // The total stays at 200 and only the method of the older half changes, so no money may move
  // between the cycles.
  await change(2, [cash, 200]);
  expect([await fundsOf(shop, first), await fundsOf(shop, second)]).toEqual([
    [60, 40],
    [60, 40],
  ]);
  // Now 100 is really given back. It leaves the second cycle, while the first keeps its [60, 40],
  // although its original payment was by card.
  await change(1, [cash, 100]);
  expect([await fundsOf(shop, first), await fundsOf(shop, second)]).toEqual([
    [60, 40],
    [0, 0],
  ]);
});

test('cancelling a sale removes its money from the funds, also from inactive ones', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  await close(shop, cycle);
  // The funds become inactive after the money was booked and the cycle closed. Removing the money
  // must still work, unlike the booking of new sales, which needs active funds.
  await CashFund.update({ is_active: 0 }, { company_id: shop.company_id });
  await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  expect(await fundsOf(shop, cycle)).toEqual([0, 0]);
});

test.each([
  { price: 100, cost: 60, paid: [50, 50], early: [30, 20], late: [30, 20] },
  // The client owes 3987 pesos. Both cycles together hold the cost of the goods to the cent.
  { price: 3986.5, cost: 2000, paid: [2000, 1987], early: [1003.26, 996.74], late: [996.74, 990.26] },
])(
  'each payment on a credit sale of $price counts in the cycle that received it, and stays there',
  async ({ price, cost, paid, early, late }) => {
    const shop = await anOpenShop({ products: [{ price, cost }] });
    const credit = { payment_status: 'PENDING', sale_date: '2026-01-10 09:00:00' };
    const { sale_id } = (await sellOne(shop, credit)).body.data.sale;
    const pay = (amount = 0) =>
      shop.owner.post(`${CASH}/sales/${sale_id}/settle`, {
        payments: [{ payment_method_id: shop.cash, amount }],
      });
    const first = await open(shop);
    // An unpaid sale brings nothing into the funds, even though its goods have a cost.
    expect(await fundsOf(shop, first)).toEqual([0, 0]);
    await pay(paid[0]);
    expect(await fundsOf(shop, first)).toEqual(early);
    await close(shop, first);
    const second = await open(shop);
    await pay(paid[1]);
    expect(await fundsOf(shop, second)).toEqual(late);
    // Read again after the second payment, because the final division of the cost must not change
    // the share booked in the ended cycle.
    expect(await fundsOf(shop, first)).toEqual(early);
  },
);

test('money that came without a register for an earlier sale stays in the funds when the cycle ends', async () => {
  const shop = await aStall(60);
  const credit = { payment_status: 'PENDING', sale_date: '2026-01-10 09:00:00' };
  const { sale_id } = (await sellOne(shop, credit)).body.data.sale;
  const cycle = await open(shop);
  const payments = [{ payment_method_id: shop.cash, amount: 100 }];
  // The payment arrives by editing the sale instead of through the settle endpoint, so the request
  // names no register session.
  const paid = { payment_status: 'PAID', status: 'COMPLETED', payments };
  expect((await shop.owner.put(`/api/pos-sales/${sale_id}`, paid)).status).toBe(200);
  expect(await fundsOf(shop, cycle)).toEqual([60, 40]);
  // Closing a cycle books what is still missing, so the balances are compared before and after it.
  // The money must neither vanish nor count twice.
  await close(shop, cycle);
  expect(await fundsOf(shop, cycle)).toEqual([60, 40]);
});

test('an early sale without payments of its own brings no new money when its method changes', async () => {
  const shop = await aStall(60);
  const early = { payment_status: 'PENDING', sale_date: '2026-01-10 09:00:00' };
  const { sale_id } = (await sellOne(shop, early)).body.data.sale;
  // Marks the sale as paid directly in its own row, so no payment is recorded along with it.
  await PosSale.update({ payment_status: 'PAID', payment_method_id: shop.cash }, { sale_id });
  await upgradePayments();
  const cycle = await open(shop);
  const changed = await shop.owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id: shop.card });
  // The payment carries the date of the sale, not the moment of the change. It is therefore old
  // money, and the cycle opened just before stays at zero.
  expect(changed.body.data.payments).toMatchObject([{ amount: 100, received_at: early.sale_date }]);
  expect(await fundsOf(shop, cycle)).toEqual([0, 0]);
});

test('the cost of goods does not depend on the package size in the request', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  const line = { product_id: shop.products[0], quantity: 1, unit_price: 100 };
  // If this factor from the request were used, the cost would be 60 × −3 = −180 and the profit far
  // too high.
  await sellOne(shop, { saleItems: [{ ...line, presentation_equivalence_units: -3 }] });
  expect(await fundsOf(shop, cycle)).toEqual([60, 40]);
});

test('the funds follow a sale that is changed, cancelled and taken up again, also after the cycle has ended', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  const [product_id] = shop.products;
  const change = (changes: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, changes);
  await change({ saleItems: [{ product_id, quantity: 2, unit_price: 100 }], payment_method_id: shop.card });
  // Two units cost 120 and leave 80. The list has just these two movements, so the earlier cash
  // movements are replaced and not followed by corrections.
  expect(await movementsOf(shop, cycle)).toEqual(['inventory IN 120 Tarjeta', 'profit IN 80 Tarjeta']);
  await close(shop, cycle);
  const next = await open(shop);
  // The user is told that the present cycle does not subtract the refund.
  const cancelled = await change({ status: 'CANCELLED' });
  expect(cancelled.body.data.payments).toMatchObject([{ amount: 200, is_cycle_over: true }]);
  expect(await fundsOf(shop, cycle)).toEqual([0, 0]);
  // The cancellation refunded the money, so it counts as received in the present cycle.
  await change({ status: 'COMPLETED' });
  expect([await fundsOf(shop, cycle), await fundsOf(shop, next)]).toEqual([
    [0, 0],
    [120, 80],
  ]);
});

/** Simulates a power cut after each commit, whose following work is lost. Returns the function that ends this. */
function cutPowerAfterCommits() {
  // Work passed to afterCommit is dropped while the transaction itself stays committed. Later
  // requests then have to bring the funds up to date from the stored data.
  const lost = vi.spyOn(db, 'afterCommit').mockResolvedValue();
  const restart = () => lost.mockRestore();
  // Also restores the method when an expectation fails before the test calls restart itself.
  // Restoring twice does no harm.
  onTestFinished(restart);
  return restart;
}

// The sale begins with two units, [120, 80], in the first cycle. Reducing it to one takes 100 out
// of that cycle, because its money was received there. A third unit brings 100 of new money, which
// counts in the present cycle.
test.each([
  { change: 'cancelled', quantity: 0, ended: [0, 0], present: [0, 0] },
  { change: 'reduced', quantity: 1, ended: [60, 40], present: [0, 0] },
  { change: 'extended', quantity: 3, ended: [120, 80], present: [60, 40] },
])(
  'a sale of an ended cycle that is $change counts as it is now, although the power fails right afterwards',
  async ({ quantity, ended, present }) => {
    const shop = await aStall(60);
    const { owner, cash: payment_method_id } = shop;
    const product_id = shop.products[0] as number;
    const first = await open(shop);
    const { sale_id } = (await shop.sell(product_id, 2)).body.data.sale;
    await close(shop, first);
    const second = await open(shop);
    // The present cycle was checked, so that only new payments are checked again.
    expect(await fundsOf(shop, second)).toEqual([0, 0]);
    // The funds are inactive as well during the change, and both obstacles are removed before the
    // balances are read. The result must therefore come from what the change left in the database.
    await CashFund.update({ is_active: 0 }, { company_id: shop.company_id });
    const restart = cutPowerAfterCommits();
    const saleItems = [{ product_id, quantity, unit_price: 100 }];
    // A quantity of 0 stands for cancelling, which has an endpoint of its own.
    const changed = quantity
      ? await owner.put(`/api/pos-sales/${sale_id}`, { saleItems, payment_method_id })
      : await owner.post(`/api/pos-sales/${sale_id}/cancel`);
    expect(changed.status).toBe(200);
    restart();
    await CashFund.update({ is_active: 1 }, { company_id: shop.company_id });
    expect([await fundsOf(shop, first), await fundsOf(shop, second)]).toEqual([ended, present]);
  },
);

test('goods whose cost is too large for the funds do not prevent the change of a sale', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  await close(shop, cycle);
  const barcode = 7_702_001_234_567;
  // The price of the product stays the same; only the cost becomes a number of 13 digits. Two
  // units then cost about 15.4 trillion, which the funds cannot hold.
  await Product.update({ cost_price: barcode }, { product_id: shop.products[0] });
  const saleItems = [{ product_id: shop.products[0], quantity: 2, unit_price: 100 }];
  const form = { saleItems, payment_method_id: shop.cash };
  expect((await shop.owner.put(`/api/pos-sales/${sale_id}`, form)).status).toBe(200);
  // The change is accepted, but the funds keep the division from before it: one unit with a cost
  // of 60.
  expect(await fundsOf(shop, cycle)).toEqual([60, 40]);
});

test('a debt that was paid over two cycles leaves both when it is deleted, although the power fails right afterwards', async () => {
  const shop = await aStall(60);
  const { sale_id } = await shop.lend(shop.products[0] as number, 1);
  const pay = () =>
    shop.owner.post(`${CASH}/sales/${sale_id}/settle`, {
      payments: [{ payment_method_id: shop.cash, amount: 25 }],
    });
  const first = await open(shop);
  await pay();
  await close(shop, first);
  const second = await open(shop);
  await pay();
  const funds = async () => [await fundsOf(shop, first), await fundsOf(shop, second)];
  // Each payment of 25 is divided in the ratio of 60 to 40, which gives 15 and 10, although half
  // of the debt is still open.
  expect(await funds()).toEqual([
    [15, 10],
    [15, 10],
  ]);
  // The deletion also loses its following work, so the reads afterwards must notice that the sale
  // is gone, in the ended cycle as well as in the open one.
  const restart = cutPowerAfterCommits();
  expect((await shop.owner.delete(`/api/pos-sales/${sale_id}`)).status).toBe(200);
  restart();
  expect(await funds()).toEqual([
    [0, 0],
    [0, 0],
  ]);
});

test('cancelling a sale removes its money from the funds even if its terminal was deleted', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  // The register and the cycle are closed before the terminal is deleted, and the deletion must
  // succeed for the rest to mean anything.
  await shop.owner.post(`${CASH}/sessions/${shop.session_id}/close`);
  await close(shop, cycle);
  expect((await shop.owner.delete(`/api/pos-terminals/${shop.terminal_id}`)).status).toBe(200);
  // Asks for the balances without naming a cycle, since the check is on the funds as a whole.
  const balances = async () =>
    (await shop.owner.get(`${CASH}/fund-balances`)).body.data.map(
      (fund: { balance: number }) => fund.balance,
    );
  expect(await balances()).toEqual([60, 40]);
  await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  expect(await balances()).toEqual([0, 0]);
});

test.each([
  { what: 'fund', path: 'funds', refusal: 'Selecciona un fondo activo para el movimiento' },
  {
    what: 'category',
    path: 'movement-categories',
    refusal: 'Selecciona una categoría activa para el movimiento',
  },
])('a sale without an active $what is booked once as soon as there is one again', async books => {
  const shop = await aStall(60);
  const { owner, terminal_id } = shop;
  const cycle = await open(shop);
  const { data } = (await owner.get(`${CASH}/${books.path}`)).body;
  // One search serves both cases: the fund has the code "profit" and the category "sale_profit".
  const found = data.find(({ code }: { code: string }) => code === 'profit' || code === 'sale_profit');
  // A category is addressed by its category_id. A fund has none, so its fund_id is used.
  const setActive = (is_active: boolean) =>
    owner.put(`${CASH}/${books.path}/${found.category_id ?? found.fund_id}`, { is_active });
  const read = () => owner.get(`${CASH}/operational-cycles/open?terminal_id=${terminal_id}`);
  await setActive(false);
  expect((await sellOne(shop)).status).toBe(201);
  // Only the profit side is inactive, yet the inventory part is missing too: a sale is booked
  // completely or not at all.
  expect(await movementsOf(shop, cycle)).toEqual([]);
  expect((await read()).body.message).toBe(books.refusal);
  await setActive(true);
  // Ten simultaneous reads all find the same unbooked sale. It must still be booked once, so a
  // second pair of movements would fail the test.
  await Promise.all(Array.from({ length: 10 }, read));
  expect(await movementsOf(shop, cycle)).toEqual(['inventory IN 60 Efectivo', 'profit IN 40 Efectivo']);
});

test('a sale whose payment method changes while the funds are inactive counts in one cycle only', async () => {
  const shop = await aStall(60);
  const { owner, company_id, card: payment_method_id } = shop;
  const first = await open(shop);
  const { sale_id } = (await sellOne(shop)).body.data.sale;
  await CashFund.update({ is_active: 0 }, { company_id });
  // The cash movements exist already, but the change to card cannot be booked now. It has to be
  // made up for in the first cycle and must not appear as new money in the second.
  expect((await owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id })).status).toBe(200);
  await CashFund.update({ is_active: 1 }, { company_id });
  await close(shop, first);
  const second = await open(shop);
  expect(await fundsOf(shop, second)).toEqual([0, 0]);
  expect(await movementsOf(shop, first)).toEqual(['inventory IN 60 Tarjeta', 'profit IN 40 Tarjeta']);
});

/** Stores sales that were never distributed to the funds. */
async function forgottenSales(shop: OpenShop, count: number) {
  const { company_id, location_id, terminal_id, cash: payment_method_id } = shop;
  const place = { company_id, location_id, terminal_id, payment_method_id };
  // The sales have no items and hence no cost, so each total of 1 goes entirely to the profit
  // fund.
  await PosSale.createMany(
    Array.from({ length: count }, (_, index) => ({
      ...place,
      cashier_id: shop.owner.user.user_id,
      invoice_number: `${shop.company_id}-${index}`,
      total_amount: 1,
    })),
  );
  // Fetches the ids of every sale of the company, so the shop must not have made other sales
  // before; they would get a payment of 1 too.
  const sales = await PosSale.findAll({ where: { company_id }, columns: ['sale_id'] });
  const payment = { session_id: shop.session_id, payment_method_id, amount: 1 };
  await SalePayment.createMany(sales.map(({ sale_id }) => ({ ...payment, sale_id })));
}

test('each read of the open cycle books up to 250 missing sales, and closing it books all', async () => {
  const shop = await aStall(60);
  const cycle = await open(shop);
  await forgottenSales(shop, 600);
  // The booking happens before the balances are returned, so the first read already shows 250.
  // After the second, 100 sales remain for the closing.
  expect(await fundsOf(shop, cycle)).toEqual([0, 250]);
  expect(await fundsOf(shop, cycle)).toEqual([0, 500]);
  await close(shop, cycle);
  expect(await fundsOf(shop, cycle)).toEqual([0, 600]);
});

test('no sale is lost or booked twice while one cycle ends and the next one begins', async () => {
  const shop = await aStall(60);
  const first = await open(shop);
  const earlier = await Promise.all([...Array(10)].map(() => sellOne(shop)));
  const cancel = ({ body }: Reply) => shop.owner.post(`/api/pos-sales/${body.data.sale.sale_id}/cancel`);
  const read = () => shop.owner.get(`${CASH}/operational-cycles/open?terminal_id=${shop.terminal_id}`);
  const change = async () => {
    await close(shop, first);
    return open(shop);
  };
  // Fifty sales, with a read of the open cycle added at every fifth, so ten reads. Each read can
  // itself book sales and so competes with the closing.
  const busy = [...Array(50)].flatMap((_, index) => (index % 5 ? [sellOne(shop)] : [sellOne(shop), read()]));
  // The change of cycle stands first, so that its result is the id of the second cycle. The ten
  // earlier sales are cancelled at the same time.
  const [second, ...replies] = await Promise.all([change(), ...earlier.map(cancel), ...busy]);
  for (const { status } of replies) expect(status).toBeLessThan(300);
  const before = await fundsOf(shop, first);
  const after = await fundsOf(shop, second);
  // Timing decides which cycle gets a sale, so only the sum is fixed: 50 × 60 and 50 × 40. The
  // cancelled sales add nothing.
  expect(before.map((amount, fund) => amount + (after[fund] ?? 0))).toEqual([3000, 2000]);
});

test('a sale that is being stored while the cycle ends counts in it', async () => {
  const shop = await aStall(60);
  const { location_id, terminal_id, cash: payment_method_id, owner } = shop;
  const cycle = await open(shop);
  const saleItems = [{ product_id: shop.products[0], quantity: 1, unit_price: 100 }];
  const form = { location_id, terminal_id, payment_method_id, saleItems, total_amount: 100 };
  let closing: ReturnType<typeof close> | undefined;
  // The service is called directly, because a request would commit on its own. Here the sale stays
  // uncommitted while the closing starts.
  await db.transaction(async () => {
    await createCashSale(form, { ...owner.user, roles: ['admin'] });
    closing = close(shop, cycle);
    // Gives the closing 300 ms to overtake the sale. Waiting for it without a limit could block
    // forever, if it in turn waits for this transaction.
    await Promise.race([closing, pause(300)]);
  });
  expect((await closing)?.status).toBe(200);
  expect(await fundsOf(shop, cycle)).toEqual([60, 40]);
});
