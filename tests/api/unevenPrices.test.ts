/*
 * Checks that amounts rounded for the screen are accepted back by the server as exact payments. A
 * random run sells, divides, lends, reopens and settles in one shop, computing each bill with the
 * client's code and sending it through the API. Its closures share the current session id, the ids
 * of paid sales and a map of money received by method, and closing the register compares that map
 * with the server's figures before starting a new one. A deed that pays must come first, because
 * reopening needs a paid sale. Three separate tests then pin down exact cents, a full discount and
 * a tax rate kept in a saved sale.
 */
import { expect, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import type { SessionPaymentMethod } from '../../client/operations/openRegister.ts';
import { saleToPosTab } from '../../client/pos/account/restoredSale.ts';
import { type Charge, saleRequest } from '../../client/pos/account/saleRequests.ts';
import { type Bill, billOf } from '../../client/pos/bill/bill.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { changeLine } from '../../client/pos/bill/lineChanges.ts';
import { newSplitPayment, settle } from '../../client/pos/bill/payments.ts';
import { createPosTab, type PosTab, type SavedSale } from '../../client/pos/bill/posTab.ts';
import { editGuest, guestsOf, payShare, splitLineAmongGuests } from '../../client/pos/bill/splitGuests.ts';
import { readAmount, writeAmount } from '../../client/shell/values/amounts.ts';
import { Company } from '../../server/model/access/company.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { roundMoney } from '../../shared/amounts.ts';
import { formatMoney } from '../../shared/money.ts';
import { dice } from '../support/dice.ts';
import type { Reply } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';

/** Simulated counter: computes bills with the client's own code and pays only the amounts as the screens show them. */
async function aCounter(seed: number, currency: string) {
  const pick = dice(seed);
  // The stock is far beyond what the run can sell: an account adds at most two lines of at most 7
  // units, so no step is refused for lack of goods.
  const goods = [3350, 1032.4, 333.33, 12.5, 2.59].map(price => ({ price, stock: 1e6 }));
  const shop = await anOpenShop({ products: goods });
  const { owner, company_id, location_id, terminal_id, client_id, cash, card } = shop;
  // The client functions take the currency as an argument, while the server has it from the
  // company, so both must agree before the first sale.
  await Company.update({ currency }, { company_id });
  // Replaced by closeRegister, so the closures read the variable at the time of the call instead
  // of keeping the first id.
  let { session_id } = shop;
  /** Amount received by each payment method since the register was opened. */
  const receivedByMethod = new Map<number, number>();
  const paid: number[] = [];

  // Turns an amount into what a person would type after reading it: formatted, stripped to digits,
  // separators and sign, then parsed again. Text that cannot be parsed gives NaN, which spreads
  // through later sums instead of passing for 0.
  const read = (amount: number) =>
    readAmount(formatMoney(amount, currency).replace(/[^\d.,-]/g, '')) ?? Number.NaN;
  // Reads the sum again after each addition, so that floating-point residue does not build up and
  // break the strict comparison in closeRegister.
  const recordPayment = (method: number, amount: number) =>
    receivedByMethod.set(method, read((receivedByMethod.get(method) ?? 0) + amount));
  const done = async (reply: Promise<Reply>) => {
    const { status, body } = await reply;
    // Accepts 200 and 201 alike: a 201 is compared with itself, and any other status with 200.
    expect({ message: body.message, status }).toMatchObject({ status: status === 201 ? 201 : 200 });
    return body.data;
  };
  const session = () => done(owner.get(`${CASH}/sessions/${session_id}`));
  const debts = () => done(owner.get(`/api/credit-accounts/open/${client_id}`));

  const aLine = () => {
    // Pairs ids with goods by index, which relies on the shop listing its products in the order in
    // which they were given.
    const product = pick(...shop.products.map((product_id, index) => ({ product_id, ...goods[index] })));
    const line = newLine({ ...product, name: 'Arroz', selling_price: product.price } as ProductChoice);
    // Zero fills two of the four discount places, so it has twice the weight of the others. A rate
    // of 33.3 on 333.33 takes off 110.99889, which is finer than a cent and forces rounding.
    const rates = { tax_rate: pick(0, 5, 19), discount_rate: pick(0, 0, 10, 33.3) };
    return { ...line, ...rates, quantity: pick(1, 2, 3, 7) };
  };
  const aGift = () => ({ ...aLine(), quantity: 0.5, discount_rate: 100 });
  // Gives one line, two lines, or a line and a gift. The arguments are built before pick chooses
  // among them, so a call uses ten picks whatever the outcome: three for each of the three lines,
  // and one for the array. Fields in more come last and replace the cart if they name it.
  const anAccount = (more: Partial<PosTab> = {}) => ({
    ...createPosTab(),
    cartItems: [aLine(), ...pick([], [aLine()], [aGift()])],
    ...more,
  });
  const send = async (bill: Bill, charge: Charge) => {
    const { method, path, body } = saleRequest(bill, { location_id, terminal_id }, charge);
    const data = await done(owner[method === 'PUT' ? 'put' : 'post'](`/api${path}`, body));
    // Some replies wrap the sale together with other data and some are the sale itself, so both
    // forms are read.
    const { subtotal, discount, tax, total_amount } = data.sale ?? data;
    // The receipt prints these amounts, so they must add up exactly.
    expect(roundMoney(subtotal - discount + tax)).toBe(total_amount);
    return data;
  };
  /** Charges an account with the exact amount shown: nothing is missing, and no change is due. */
  const charge = async (tab: PosTab) => {
    // Fetched again for each charge, because closeRegister may have opened another session since
    // the last one.
    const { methods } = await session();
    const bill = billOf(tab, currency);
    const due = read(bill.balance);
    // The amount is the rounded figure that the customer sees, and due is the balance as the bill
    // computes it. They can differ by less than the smallest unit shown, and settle must count
    // that as neither change nor missing money.
    const settlement = settle(bill, methods as SessionPaymentMethod[], {
      amount: due,
      due: bill.balance,
    });
    expect(settlement).toMatchObject({ problem: undefined, change: 0, missing: 0 });
    const sale = await send(bill, settlement);
    return (sale.sale ?? sale).sale_id as number;
  };

  // Records the balance and not the total, because reopen comes here with a sale whose first
  // payment was counted when it was charged.
  const payWhole = async (tab: PosTab) => {
    const method = pick(cash, card);
    recordPayment(method, read(billOf(tab, currency).balance));
    paid.push(await charge({ ...tab, splitPayments: [newSplitPayment(method)] }));
  };
  const payDivided = async () => {
    const tab = anAccount();
    const bill = billOf(tab, currency);
    const part = read(bill.total / 3);
    // Subtracts from the rounded total instead of rounding two thirds separately, so the two parts
    // always add up to what is shown. With amounts shown to the cent, a total of 10 gives 3.33 and
    // 10 - 3.33 = 6.67.
    const rest = read(read(bill.total) - part);
    recordPayment(card, part);
    recordPayment(cash, rest);
    const splitPayments = [
      newSplitPayment(card, writeAmount(part)),
      newSplitPayment(cash, writeAmount(rest)),
    ];
    paid.push(await charge({ ...tab, splitPayments, splitTotal: bill.rest }));
  };
  const payByGuests = async () => {
    const line = aLine();
    let tab = anAccount({ cartItems: [line], ...splitLineAmongGuests(line, ['Ana', 'Luis', 'Eva']) });
    // Walks the guests of the first tab, although tab is replaced on the way. The balance is
    // computed from the current tab in each round, so it takes the shares already paid into
    // account.
    for (const { id } of tab.splitGuests) {
      const { balance = 0 } = guestsOf(tab, currency).find(guest => guest.id === id) ?? {};
      // A guest who owes nothing is left unpaid, and the 0 recorded for that guest changes no
      // total.
      if (balance > 0) tab = editGuest(tab, id, currency, payShare(card, read(balance)));
      recordPayment(card, read(balance));
    }
    // Shares that are rounded one by one can lose a unit: 100 in whole thirds is 33 + 33 + 33 =
    // 99. After the last guest, the account must still show 0.
    expect(read(billOf(tab, currency).balance)).toBe(0);
    paid.push(await charge(tab));
  };
  // Charges the bill to the client without any payment, so nothing goes into receivedByMethod
  // until payDebts.
  const lend = () => send(billOf(anAccount(), currency), { client_id: String(client_id) });
  const reopen = async (saleId: number) => {
    // The fetched sale goes into a tab that also has new goods, so the bill mixes saved lines with
    // added ones.
    const sale = await done(owner.get(`/api/pos-sales/${saleId}`));
    await payWhole(anAccount({ restoreMovement: { ...sale, readAt: 1 } as SavedSale }));
  };

  /** Pays a share of the client's debt, for one sale or for all of them. */
  const payDebts = async (share: number, isForOne = false) => {
    const [first, ...others] = await debts();
    // Without open debts, first is undefined and the filter drops it. The sum is then 0, and the
    // method returns before it reads a sale id.
    const wanted = [first, ...(isForOne ? [] : others)].filter(Boolean);
    // Adds the balances as shown, one by one, as a person would do from the list.
    const owed = read(wanted.reduce((sum: number, { balance }: Owed) => sum + read(balance), 0));
    const amount = read(owed * share);
    // A small share of a small debt can round to 0, and then there is nothing to pay.
    if (amount === 0) return;
    const form = {
      sale_id: isForOne ? first.sale_id : undefined,
      terminal_id,
      payment_method_id: cash,
      amount,
    };
    const { outstanding_amount } = await done(owner.post(`${CASH}/clients/${client_id}/settle`, form));
    recordPayment(cash, amount);
    // What the server says is left must equal the subtraction a person could do with the two
    // amounts shown.
    expect(read(outstanding_amount)).toBe(read(owed - amount));
  };
  /** Closes the register: the amounts shown equal the money received, and counting them gives no difference. */
  const closeRegister = async () => {
    const { methods } = (await session()) as { methods: SessionPaymentMethod[] };
    const counted = methods.map(({ session_method_id, payment_method_id, net_sales_amount }) => {
      // A method that took no money since the opening has no entry in the map and must show 0.
      expect(read(net_sales_amount)).toBe(receivedByMethod.get(payment_method_id) ?? 0);
      return { session_method_id, net_sales_amount, real_amount: read(net_sales_amount) };
    });
    const closed = await done(owner.post(`${CASH}/sessions/${session_id}/close`, { methods: counted }));
    expect(closed.totals.difference_amount).toBe(0);
    expect(closed.methods).toMatchObject(methods.map(() => ({ difference_amount: 0 })));
    // The new session id and the emptied map belong together: with old receipts left in the map,
    // the next closing would compare them with a session that never had them.
    session_id = (await done(owner.post(`${CASH}/sessions/open`, { terminal_id }))).session.session_id;
    receivedByMethod.clear();
  };

  return {
    deeds: [
      () => payWhole(anAccount()),
      payDivided,
      payByGuests,
      lend,
      () => payDebts(pick(0.3, 0.5, 1), pick(true, false)),
      () => reopen(pick(...paid.slice(-5))),
      closeRegister,
    ],
    pick,
    /** Requires that no open debt is shown as 0. */
    async checkDebts() {
      // An unreadable balance fails here too, since NaN is not greater than 0.
      for (const { balance } of (await debts()) as Owed[]) expect(read(balance)).toBeGreaterThan(0);
    },
    async end() {
      // Debts are paid before the register closes, so that this last payment is counted as well.
      // The client is deleted at the end, when nothing is owed.
      await payDebts(1);
      expect(await debts()).toEqual([]);
      await closeRegister();
      await done(owner.delete(`/api/clients/${client_id}`));
    },
  };
}

interface Owed {
  balance: number;
}

test.each([
  { currency: 'COP', seed: 1 },
  { currency: 'COP', seed: 2 },
  { currency: 'COP', seed: 3 },
  { currency: 'USD', seed: 4 },
])(
  'payments, shares and counts taken from amounts on the screen in $currency are always accepted ($seed)',
  async life => {
    const { deeds, pick, checkDebts, end } = await aCounter(life.seed, life.currency);
    // Pays one sale before chance takes over, because reopen picks from the paid sales and would
    // have no id to pick from an empty list.
    await deeds[0]?.();
    for (let step = 0; step < 80; step += 1) {
      await pick(...deeds)();
      // Checked after each step, so a failure points to the deed that caused it.
      await checkDebts();
    }
    await end();
  },
);

test('a payment exact to the cent leaves neither a debt nor a difference, and stays unchanged', async () => {
  const shop = await anOpenShop({ products: [{ price: 3986.5 }] });
  const { owner, client_id, session_id, cash, card } = shop;
  const [product = 0] = shop.products;
  const exact = { payment_method_id: cash, amount: 3986.5 };
  const { sale_id } = (await shop.sell(product, 1, { payments: [exact] })).body.data.sale;
  // Changes only the method. The amount must keep its cents and not become the rounded figure on
  // the screen.
  const moved = await owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id: card });
  expect(moved.body.data.payments).toMatchObject([{ payment_method_id: card, amount: 3986.5 }]);

  const settle = (id: number, amount: number) =>
    owner.post(`${CASH}/sales/${id}/settle`, { payments: [{ ...exact, amount }] });
  const halves = await shop.lend(product, 1);
  // Two payments of 1993.25 make exactly 3986.5, so the second one must settle the sale.
  await settle(halves.sale_id, 1993.25);
  expect((await settle(halves.sale_id, 1993.25)).body.data).toMatchObject({ settled: true });
  const lent = await shop.lend(product, 1);
  // Pays 0.1 more than the price of 3986.5.
  await settle(lent.sale_id, 3986.6);
  // Earlier versions left a sale pending for a balance that is shown as 0.
  await PosSale.update({ payment_status: 'PENDING', status: 'PENDING' }, { sale_id: lent.sale_id });
  const read = async (path: string) => (await owner.get(path)).body.data;
  expect(await read(`/api/credit-accounts/open/${client_id}`)).toEqual([]);
  expect(await read('/api/credit-accounts')).toMatchObject([{ client_id, sales: 0, balance: 0 }]);
  expect((await owner.delete(`/api/clients/${client_id}`)).status).toBe(200);

  // Cash holds the two lent sales, 2 × 3986.5 = 7973. The card holds one sale of 3986.5, which is
  // counted as 3987. Together that is 11 960, although the three exact prices add up to 11 959.5,
  // and the closing must show no difference.
  const methods = [
    { payment_method_id: cash, real_amount: 7973 },
    { payment_method_id: card, real_amount: 3987 },
  ];
  const closed = await owner.post(`${CASH}/sessions/${session_id}/close`, { methods });
  expect(closed.body.data.totals).toMatchObject({ sold_amount: 11_960, difference_amount: 0 });
});

test('a line with a full discount has no negative tax from rounding errors', async () => {
  const shop = await anOpenShop({ products: [{ price: 12.1 }, { price: 1000 }] });
  const [gift, rice] = shop.products;
  const gross = 9 * 12.1;
  // Neighbouring floating-point numbers near 108.9 lie about 1.4e-14 apart, so adding 2e-14 lifts
  // the discount just above the gross amount and makes the tax slightly negative.
  const discount = (gross * 100) / 100 + 2e-14;
  const saleItems = [
    { product_id: gift, quantity: 9, unit_price: 12.1, discount, tax: (gross - discount) * 0.05 },
    { product_id: rice, quantity: 1, unit_price: 1000 },
  ];
  // Guards the setup: without a negative tax here, the test would prove nothing.
  expect(saleItems[0]?.tax).toBeLessThan(0);
  const { body } = await shop.sell(gift as number, 1, { saleItems });
  expect(body.data.sale).toMatchObject({ subtotal: 1108.9, discount: 108.9, tax: 0, total_amount: 1000 });
});

test('goods added to a saved sale are taxed at the rate that was typed, not at that of its rounded cents', async () => {
  const shop = await anOpenShop({ products: [{ price: 0.25, stock: 100 }] });
  const { owner, products, location_id, terminal_id, cash } = shop;
  const sweet = { product_id: products[0], name: 'Dulce', selling_price: 0.25 } as ProductChoice;
  // The tax on one unit is 0.25 × 8.25 % = 0.020625, so the sale comes to 0.27 with 0.02 of tax. A
  // rate derived from those cents would be 0.02 / 0.25 = 8 %.
  const order = { ...createPosTab(), cartItems: [{ ...newLine(sweet), tax_rate: 8.25 }] };
  const payments = [{ payment_method_id: cash, amount: 0.27 }];
  const place = { location_id, terminal_id };
  const { path, body } = saleRequest(billOf(order, 'USD'), place, { payments, change: 0 });
  const { sale_id } = (await owner.post(`/api${path}`, body)).body.data.sale;
  const saved: SavedSale = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  const opened = saleToPosTab({ ...saved, readAt: 1 });
  const [line] = billOf(opened, 'USD').lines;
  expect(billOf(opened, 'USD').total).toBe(0.27);
  // Forty units cost 10, and 8.25 % makes that 10.825, rounded to 10.83. At 8 % the total would be
  // 10.80, so this number tells the two rates apart.
  expect(billOf(changeLine(opened, line?.key ?? '', { quantity: 40 }), 'USD').total).toBe(10.83);
});
