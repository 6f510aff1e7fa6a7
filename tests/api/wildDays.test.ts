/*
 * Performs random counter actions on one shop and, after each of them, queries the database for
 * stock, register and cash fund figures that disagree with the sales. The actions share a list of
 * sale ids, so later ones change, settle or cancel what earlier ones created. The queries return
 * the rows that are wrong, which makes an empty result the sign of success. The first action must
 * be a sale, since several others need an id to work on.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';
/**
 * Serves both as the opening quantity of each product and as the base of the stock query, so the
 * two cannot drift apart. After one sale of 2 units, 1000 - 998 must equal the 2 units in sales
 * that are not cancelled.
 */
const STOCK = 1000;

type Choose = <Choice>(...choices: Choice[]) => Choice;

/** Chooses by chance, but the same in each run. */
function dice(seed: number): Choose {
  let state = seed;
  return <Choice>(...choices: Choice[]) => {
    // The product stays near 1e14 at most, below the limit of exact integers, so no digits are
    // lost. A seed of 0 would stay 0 forever. Seed 1 gives 48271 first, and 48271 % 2 = 1 picks
    // the second of two choices.
    state = (state * 48_271) % 2_147_483_647;
    return choices[state % choices.length] as Choice;
  };
}

/** What people do at a counter. */
function deedsAt(shop: OpenShop, pick: Choose): (() => Promise<unknown>)[] {
  const { owner, products, terminal_id, cash, card } = shop;
  const sales: number[] = [];
  /** One of the last few, so that several things happen to the same one. */
  const aSale = () => pick(...sales.slice(-4));
  const paid = (amount: number) => ({ payments: [{ payment_method_id: pick(cash, card), amount }] });
  const credit = { payment_status: 'PENDING', status: 'PENDING', payments: [] };
  const sell = async (more?: object) => {
    const { body } = await shop.sell(pick(...products), 2, more);
    sales.push(body.data.sale.sale_id);
  };
  // Replies to changes are not checked, so the server may refuse one, for example on a cancelled
  // sale. What counts is that the books still agree afterwards.
  const change = (changes: object) => owner.put(`/api/pos-sales/${aSale()}`, changes);
  const changeGoods = (quantity: number, more: object) =>
    change({ saleItems: [{ product_id: pick(...products), quantity, unit_price: 100 }], ...more });
  /** Ends what is open at the terminal, if anything is, and begins anew. */
  const renew = async (what: 'sessions' | 'operational-cycles', key: string) => {
    const { body } = await owner.get(`${CASH}/${what}/open?terminal_id=${terminal_id}`);
    // Skipped when nothing is open, so the action works in any state.
    if (body.data) await owner.post(`${CASH}/${what}/${body.data[key]}/close`);
    await owner.post(`${CASH}/${what}/open`, { terminal_id });
  };
  return [
    () => sell(),
    () => sell(paid(200)),
    () => sell(credit),
    () => sell({ ...credit, sale_date: '2026-01-10' }),
    () => owner.post(`${CASH}/sales/${aSale()}/settle`, { terminal_id, ...paid(pick(33.33, 200)) }),
    () => changeGoods(3, { payment_status: 'PAID', status: 'COMPLETED', ...paid(300) }),
    () => changeGoods(0.1, credit),
    () => change({ payment_method_id: card }),
    () => change({ status: 'COMPLETED' }),
    () => change({ status: 'CANCELLED' }),
    () => renew('sessions', 'session_id'),
    () => renew('operational-cycles', 'cycle_id'),
  ];
}

/** Finds what does not add up. */
const FAULTS = {
  stock: `SELECT product_id, quantity FROM inventory WHERE ROUND(${STOCK} - quantity, 6) <> (
    SELECT COALESCE(ROUND(SUM(items.quantity), 6), 0) FROM pos_sale_items AS items
    JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
    WHERE items.product_id = inventory.product_id AND sales.status <> 'CANCELLED')`,
  registers: `SELECT session_id, expected_amount FROM pos_register_session_methods AS methods
    WHERE ROUND(expected_amount - opening_amount, 2) <> (
      SELECT COALESCE(ROUND(SUM(amount), 2), 0) FROM pos_sale_payments AS payments
      WHERE payments.session_method_id = methods.session_method_id)`,
  funds: `SELECT sale_id, status FROM pos_sales AS sales WHERE (
      SELECT COALESCE(ROUND(SUM(amount), 2), 0) FROM pos_sale_payments AS payments
      WHERE payments.sale_id = sales.sale_id AND sales.status <> 'CANCELLED') <> (
      SELECT COALESCE(ROUND(SUM(CASE movement_type WHEN 'IN' THEN amount ELSE -amount END), 2), 0)
      FROM pos_cash_fund_movements WHERE source_sale_id = sales.sale_id)`,
};

test.each([1, 2, 3])(
  'whatever people do in whatever order, everything adds up (day %i)',
  { timeout: 60_000 },
  async seed => {
    // Fakes the date alone. Real timers keep running, so requests and database calls that wait on
    // them do not hang.
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const pick = dice(seed);
    const goods = { price: 100, stock: STOCK };
    // One product costs less than its price of 100 and the other costs more, so sales with a
    // profit and with a loss both occur.
    const products = [
      { ...goods, cost: 60 },
      { ...goods, cost: 130 },
    ];
    const shop = await anOpenShop({ products });
    const deeds = deedsAt(shop, pick);
    await shop.owner.post(`${CASH}/operational-cycles/open`, { terminal_id: shop.terminal_id });
    await deeds[0]?.();
    for (let minute = 0; minute < 150; minute += 1) {
      // Adds a minute to the faked time, so the 150 steps span two and a half hours.
      vi.setSystemTime(Date.now() + 60_000);
      await pick(...deeds)();
      for (const [what, sql] of Object.entries(FAULTS)) {
        // The name of the query is part of the comparison, so a failure tells which of the books
        // is wrong.
        expect({ what, wrong: await db.select(sql) }).toEqual({ what, wrong: [] });
      }
    }
  },
);
