/*
 * Plays random days at a counter and checks after each action that the stored totals still agree
 * with the rows they summarize. The actions go through the shop's API and share one list of sale
 * ids, so later ones change, pay, cancel or delete what earlier ones sold. The test draws the
 * actions from a seeded dice and moves a frozen clock by hand, which keeps a failing day
 * repeatable. Most replies are ignored: an action may be refused, as long as the data stays
 * consistent.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { freezeClock } from '../support/clock.ts';
import { dice, type Pick } from '../support/dice.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';
/**
 * The opening stock of both products, also written into the stock query. Both uses must stay
 * equal, or each product would be reported as wrong.
 */
const STOCK = 1000;

interface Paid {
  amount: number;
}

/** Random actions of a counter: sales, payments, changes, cancellations and closings. */
function actionsAt(shop: OpenShop, pick: Pick): (() => Promise<unknown>)[] {
  const { owner, products, terminal_id, cash, card } = shop;
  // Ids of the sales that were not deleted, oldest first. Cancelled sales stay in it, so the
  // actions also hit those.
  const sales: number[] = [];
  /** Picks one of the latest sales, so that several actions hit the same one. */
  const aSale = () => pick(...sales.slice(-4));
  // Draws cash or card anew on every call, so one sale can collect payments of both kinds.
  const paid = (amount: number) => ({ payments: [{ payment_method_id: pick(cash, card), amount }] });
  const credit = { payment_status: 'PENDING', status: 'PENDING', payments: [] };
  const sell = async (more?: object) => {
    // Two units at 100 make 200, the amount that the paid variant of this action hands over.
    const { body } = await shop.sell(pick(...products), 2, more);
    // Fails if the reply holds no sale, so selling is the one action here that has to succeed.
    sales.push(body.data.sale.sale_id);
  };
  const change = (changes: object) => owner.put(`/api/pos-sales/${aSale()}`, changes);
  const changeGoods = (quantity: number, more: object) =>
    change({ saleItems: [{ product_id: pick(...products), quantity, unit_price: 100 }], ...more });
  /** Adds one unit to a saved sale as the counter does, and charges it or sells it on credit. */
  const reopen = async (isLent: boolean) => {
    // The path is fixed once, because a second call of aSale could pick another sale and write
    // these lines into it.
    const path = `/api/pos-sales/${aSale()}`;
    const { saleItems, payments, total_amount } = (await owner.get(path)).body.data;
    // Each line names the saved line it comes from in sold_item_id, and just the first one grows
    // by a unit.
    const lines = saleItems.map((line: { item_id: number; quantity: number }, index: number) => ({
      ...line,
      sold_item_id: line.item_id,
      quantity: line.quantity + (index === 0 ? 1 : 0),
    }));
    // The extra unit costs 100. A sale of 200 with 200 already paid leaves 200 + 100 - 200 = 100
    // due; with nothing paid, the full 300.
    const due = total_amount + 100 - payments.reduce((sum: number, each: Paid) => sum + each.amount, 0);
    const how = isLent ? credit : { payment_status: 'PAID', status: 'COMPLETED' };
    const more = isLent ? [] : paid(due).payments;
    // The earlier payments are sent again with the new one, since the request carries the whole
    // list. This key stands after the spread and so replaces the empty payments of the credit
    // variant.
    await owner.put(path, { ...how, saleItems: lines, payments: [...payments, ...more] });
  };
  const remove = async () => {
    const sale = aSale();
    const { status } = await owner.delete(`/api/pos-sales/${sale}`);
    // Drops the id after a successful deletion only; a sale whose deletion was refused must remain
    // available to the other actions.
    if (status === 200) sales.splice(sales.indexOf(sale), 1);
  };
  /** Closes the open session or cash cycle of the terminal, if there is one, and opens a new one. */
  const restartPeriod = async (what: 'sessions' | 'operational-cycles', key: string) => {
    const { body } = await owner.get(`${CASH}/${what}/open?terminal_id=${terminal_id}`);
    if (body.data) await owner.post(`${CASH}/${what}/${body.data[key]}/close`);
    await owner.post(`${CASH}/${what}/open`, { terminal_id });
  };
  // The plain sale has to stay first, as the test runs that entry to have a sale before it draws
  // at random. Amounts like 33.33 and quantities like 0.1 bring in fractions, where sums easily
  // drift, and the fixed date puts some credit sales on another day.
  return [
    () => sell(),
    () => sell(paid(200)),
    () => sell(credit),
    () => sell({ ...credit, sale_date: '2026-01-10' }),
    () => owner.post(`${CASH}/sales/${aSale()}/settle`, { terminal_id, ...paid(pick(33.33, 200)) }),
    () => changeGoods(3, { payment_status: 'PAID', status: 'COMPLETED', ...paid(300) }),
    () => changeGoods(0.1, credit),
    () => reopen(false),
    () => reopen(true),
    () => change({ payment_method_id: card }),
    () => change({ status: 'COMPLETED' }),
    () => change({ status: 'CANCELLED' }),
    remove,
    () => restartPeriod('sessions', 'session_id'),
    () => restartPeriod('operational-cycles', 'cycle_id'),
  ];
}

/** Queries that return inconsistent rows. */
const INCONSISTENCY_QUERIES = {
  stock: `SELECT product_id, quantity FROM inventory WHERE ROUND(${STOCK} - quantity, 6) <> (
    SELECT COALESCE(ROUND(SUM(items.quantity), 6), 0) FROM pos_sale_items AS items
    JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
    WHERE items.product_id = inventory.product_id AND sales.status <> 'CANCELLED')`,
  registers: `SELECT session_id, expected_amount FROM pos_register_session_methods AS methods
    WHERE ROUND(expected_amount - opening_amount, 2) <> (
      SELECT COALESCE(ROUND(SUM(amount), 2), 0) FROM pos_sale_payments AS payments
      WHERE payments.session_method_id = methods.session_method_id)`,
  payments: `SELECT sale_id, total_amount FROM pos_sales AS sales
    WHERE payment_status = 'PAID' AND status <> 'CANCELLED' AND ROUND(total_amount) <> (
      SELECT COALESCE(ROUND(ROUND(SUM(amount), 2)), 0) FROM pos_sale_payments AS payments
      WHERE payments.sale_id = sales.sale_id)`,
  funds: `SELECT sale_id, status FROM pos_sales AS sales WHERE (
      SELECT COALESCE(ROUND(SUM(amount), 2), 0) FROM pos_sale_payments AS payments
      WHERE payments.sale_id = sales.sale_id AND sales.status <> 'CANCELLED') <> (
      SELECT COALESCE(ROUND(SUM(CASE movement_type WHEN 'IN' THEN amount ELSE -amount END), 2), 0)
      FROM pos_cash_fund_movements WHERE source_sale_id = sales.sale_id)`,
};

/** Payments in closed sessions, without those of cancelled sales. */
const findCountedPayments = () =>
  db.select<{ sale_id: number }>(
    `SELECT payments.* FROM pos_sale_payments AS payments
     JOIN pos_register_sessions AS sessions ON sessions.session_id = payments.session_id
     JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
     WHERE sessions.status = 'CLOSED' AND sales.status <> 'CANCELLED'`,
  );

test.each([1, 2, 3])('after random actions in random order, all totals agree (day %i)', async seed => {
  freezeClock();
  const pick = dice(seed);
  const goods = { price: 100, stock: STOCK };
  // One product costs less than its price and the other more, so the days contain sales with a
  // gain and with a loss.
  const products = [
    { ...goods, cost: 60 },
    { ...goods, cost: 130 },
  ];
  const shop = await anOpenShop({ products });
  const deeds = actionsAt(shop, pick);
  await shop.owner.post(`${CASH}/operational-cycles/open`, { terminal_id: shop.terminal_id });
  // Without this first sale, an action that changes a sale would have an empty list to pick from.
  await deeds[0]?.();
  for (let minute = 0; minute < 150; minute += 1) {
    // One minute passes before each action, so the 150 actions spread over two and a half hours
    // and do not share a timestamp.
    vi.setSystemTime(Date.now() + 60_000);
    // Taken before the action, to be compared with the same query afterwards.
    const counted = await findCountedPayments();
    await pick(...deeds)();
    const cancelled = await db.select<{ sale_id: number }>(
      "SELECT sale_id FROM pos_sales WHERE status = 'CANCELLED'",
    );
    // A cancellation may remove its payments from the closed sessions, so those are left out of
    // the comparison.
    const standing = counted.filter(money => cancelled.every(({ sale_id }) => sale_id !== money.sale_id));
    // The other payments of closed sessions must be unchanged in every column. Additional rows are
    // fine, for example when the action has just closed a session.
    expect(await findCountedPayments()).toEqual(expect.arrayContaining(standing));
    // A query without rows means agreement. After one sale of two units the stock is 998, and 1000
    // - 998 equals the 2 units sold. The name of the query is part of the comparison, so a failure
    // tells which total is off.
    for (const [what, sql] of Object.entries(INCONSISTENCY_QUERIES)) {
      expect({ what, wrong: await db.select(sql) }).toEqual({ what, wrong: [] });
    }
  }
});
