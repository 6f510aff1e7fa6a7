/*
 * Sells in one shop that the tests share, then has a cashier with few granted actions change or
 * close those sales, and expects either a 403 or the new total. A case records its own sale with
 * `aSale`, sets the cashier's actions with `grant` and sends the change. The grants belong to the
 * shared terminal and outlast a test, so a test sets them before it relies on them.
 */
import { expect, test } from 'vitest';
import { aColleague } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const shop = await anOpenShop({ products: [{ stock: 1000 }, { stock: 1000 }] });
const { owner, terminal_id, location_id, cash, products } = shop;
const [rice = 0, coffee = 0] = products;
const cashier = await aColleague(owner, 'cashier', { location_id });
const REFUSED = {
  status: 403,
  body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
};

/**
 * Replaces what the cashier could do at this terminal: granting `session.open` alone takes back
 * the `cart.quantity.decrease` that an earlier case gave.
 */
const grant = (...actions: string[]) =>
  owner.put('/api/pos-cash/terminals/access-grants', {
    terminal_id,
    grants: [{ user_id: cashier.user.user_id, actions }],
  });

const line = (product_id: number, quantity: number, unit_price: number, more: object = {}) => ({
  ...{ product_id, quantity, unit_price },
  ...more,
});

/** Three units of rice at 1,000 and one coffee at 5,000 with a discount of 500. */
async function aSale(more: object = {}) {
  // The total is 7800: 3 × 1000 + (5000 − 500) + 300 of tax. The single piece passed to `sell` is
  // not added, since `saleItems` takes its place.
  const saleItems = [line(rice, 3, 1000), line(coffee, 1, 5000, { discount: 500 })];
  const { body } = await shop.sell(rice, 1, { saleItems, tax: 300, ...more });
  return `/api/pos-sales/${body.data.sale.sale_id}`;
}

const kept = line(coffee, 1, 5000, { discount: 500 });

type Change = [what: string, change: object, total: number];

// A change is refused for what it takes away, even if the total stays or rises: six pieces at 500
// still cost 3000, and nine of rice give 9300 but drop the coffee. Tax that a change leaves out
// stays at 300, so two of rice give 2000 + 4500 + 300 = 6800.
test.each<Change>([
  ['fewer pieces', { saleItems: [line(rice, 2, 1000), kept] }, 6800],
  ['a lower price', { saleItems: [line(rice, 3, 900), kept] }, 7500],
  ['twice as much for the same money', { saleItems: [line(rice, 6, 500), kept] }, 7800],
  ['other goods', { saleItems: [line(rice, 9, 1000)] }, 9300],
  [
    'a higher line discount with more goods',
    { saleItems: [line(rice, 5, 1000), { ...kept, discount: 900 }] },
    9400,
  ],
  ['a higher total discount', { discount: 1000, total_amount: 7300 }, 7300],
  [
    'a higher total discount with more goods',
    { saleItems: [line(rice, 5, 1000), kept], discount: 1000 },
    8800,
  ],
  ['less tax', { tax: 0, total_amount: 7500 }, 7500],
])('a change needs the right to lower quantities: %s', async (_, change, total) => {
  const path = await aSale();
  const put = () => cashier.put(path, { ...change, payment_method_id: cash });
  await grant('session.open');
  expect(await put()).toMatchObject(REFUSED);
  // A refusal must not save a part of the change, so the owner reads the sale again.
  expect((await owner.get(path)).body.data.total_amount).toBe(7800);
  await grant('cart.quantity.decrease');
  expect((await put()).body.data.total_amount).toBe(total);
});

// In the second case, 1 + 2 pieces at 1000 still make up the three that were sold, so the piece at
// 800 counts as an addition: 3000 + 800 + 4500 + 300 = 8600.
test.each<Change>([
  ['more pieces', { saleItems: [line(rice, 4, 1000), kept] }, 8800],
  [
    'one more piece at another price, and the others on two lines',
    { saleItems: [line(rice, 1, 1000), line(rice, 2, 1000), line(rice, 1, 800), kept] },
    8600,
  ],
  ['new notes', { notes: 'Para llevar' }, 7800],
])('a change does not need that right: %s', async (_, change, total) => {
  await grant('session.open');
  const { body } = await cashier.put(await aSale(), { ...change, payment_method_id: cash });
  expect(body.data.total_amount).toBe(total);
});

test('the cashier cannot bypass this by another terminal, by deleting the sale or by closing its table', async () => {
  const { body } = await owner.post('/api/pos-cash/terminals', {
    ...{ location_id, terminal_name: 'Bar' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  const free = body.data.terminal_id;
  await owner.post('/api/roles', { name: 'remover', permissions: ['posOrders.delete', 'posOrders.update'] });
  const remover = await aColleague(owner, 'remover', { location_id });
  const grants = [cashier, remover].map(({ user }) => ({ user_id: user.user_id, actions: ['session.open'] }));
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });

  const fewer = { saleItems: [line(rice, 2, 1000), kept], payment_method_id: cash };
  const path = await aSale();
  for (const change of [{ terminal_id: free }, { terminal_id: null }, { ...fewer, terminal_id: free }]) {
    expect(await cashier.put(path, change)).toMatchObject(REFUSED);
  }
  const credit = { payment_status: 'PENDING', account_name: 'Mesa 4' };
  // The role of this colleague includes `posOrders.delete`, but that does not replace a grant at
  // the terminal.
  expect(await remover.delete(await aSale(credit))).toMatchObject(REFUSED);

  const { account_id } = (await shop.sell(rice, 2, credit)).body.data;
  const oneCoffee = {
    ...{ location_id, terminal_id, account_id, close_account: true },
    ...{ payment_method_id: cash, saleItems: [line(coffee, 1, 5000)] },
  };
  expect(await cashier.post('/api/pos-cash/sales', oneCoffee)).toMatchObject(REFUSED);
  expect(await cashier.put(`/api/pos-cash/accounts/${account_id}`, { status: 'GONE' })).toMatchObject(
    REFUSED,
  );
  // The same coffee on a new account is accepted, so the refusal above comes from dropping the
  // rice of the old account, not from selling here.
  const own = { ...oneCoffee, account_id: undefined, account_name: 'Mesa 5' };
  expect((await cashier.post('/api/pos-cash/sales', own)).status).toBe(201);
});
