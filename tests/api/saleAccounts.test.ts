/*
 * Checks the accounts on which a shop collects the sales of a table, and the report of money
 * received by payment method. Requests go through the HTTP API, and later reads confirm what was
 * stored. Accounts are opened directly or by a sale on credit, then changed or closed under rules
 * about rights and partial payments. Tests open their own shop, while a second company's shop is
 * shared by the file as a source of foreign ids.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { upgradePayments } from '../support/earlierPayments.ts';
import { aColleague, type Reply } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const ACCOUNTS = '/api/pos-cash/accounts';
const stranger = await anOpenShop();

test('an account is opened, found, renamed and closed', async () => {
  const { owner, location_id, terminal_id } = await anOpenShop();
  // The status is accepted in lower case and stored as OPEN, and an account without a name is
  // called Cuenta.
  const { status, body } = await owner.post(ACCOUNTS, { location_id, terminal_id, status: 'open' });
  expect([status, body.message]).toEqual([201, 'Cuenta creada correctamente']);
  // Ids of another company are refused as not found, and 151 characters are one more than a name
  // may have.
  const refused: [object, string][] = [
    [{ location_id: stranger.location_id }, 'Location not found'],
    [{ terminal_id: stranger.terminal_id }, 'POS terminal not found'],
    [{ name: 'x'.repeat(151) }, 'Validation failed: name must have between 1 and 150 characters'],
  ];
  for (const [form, message] of refused) {
    expect(await owner.post(ACCOUNTS, form)).toMatchObject({ status: 400, body: { message } });
  }
  const { account_id } = body.data;
  expect(body.data).toMatchObject({ name: 'Cuenta', status: 'OPEN', created_by: owner.user.user_id });

  const change = async (changes: object, person = owner) => {
    const reply: Reply = await person.put(`${ACCOUNTS}/${account_id}`, changes);
    expect(reply.body).toMatchObject({ success: true, message: 'Cuenta actualizada correctamente' });
    return reply.body.data;
  };
  expect(await change({ account_name: 'Mesa 4', reference: 'Ventana' })).toMatchObject({ name: 'Mesa 4' });
  // An empty name counts as not given, so Mesa 4 stays.
  const closed = await change({ name: '', status: 'closed' });
  expect(closed).toMatchObject({ name: 'Mesa 4', reference: 'Ventana', closed_by: owner.user.user_id });
  // Closing a closed account again keeps the first closing time.
  expect((await change({ status: 'CLOSED' })).closed_at).toBe(closed.closed_at);
  // The owner of another company gets the same success message, but no data.
  expect(await change({ name: 'Mine' }, stranger.owner)).toBeUndefined();

  const listed = async (query: string) => (await owner.get(ACCOUNTS + query)).body.data.length;
  const counts = [await listed(''), await listed('?status=closed'), await listed('?status=OPEN')];
  // The counts are for no filter, closed, open and an unknown terminal. The single account also
  // shows that the refused requests stored nothing.
  expect([...counts, await listed('?terminal_id=987654')]).toEqual([1, 1, 0, 0]);
});

test('a sale on credit opens an account, and later sales can use it and close it', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const first = await shop.sell(product, 1, { account_reference: 'Mesa 2', payment_status: 'PENDING' });
  const { account_id } = first.body.data;
  const accounts = async () => (await shop.owner.get(ACCOUNTS)).body.data;
  expect(await accounts()).toMatchObject([{ account_id, name: 'Mesa / cuenta', reference: 'Mesa 2' }]);
  // The string 'true' does not close the account, the boolean does. The string is sent first, and
  // the second round starts by checking that the account is still open.
  for (const close_account of ['true', true]) {
    expect(await accounts()).toMatchObject([{ status: 'OPEN' }]);
    const next = await shop.sell(product, 1, { account_id, close_account });
    expect(next.body.data.account_id).toBe(account_id);
  }
  expect(await accounts()).toMatchObject([{ status: 'CLOSED', closed_by: shop.owner.user.user_id }]);
});

test('a cashier without the right to lower quantities cannot close a table', async () => {
  const { owner, location_id, terminal_id } = await anOpenShop();
  const cashier = await aColleague(owner, 'cashier', { location_id });
  // The cashier may sell on credit here, but has no right to lower quantities.
  const grants = [{ user_id: cashier.user.user_id, actions: ['sale.credit.create'] }];
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });
  // The second account names no terminal, yet closing it needs the same right.
  for (const place of [{ terminal_id }, {}]) {
    const { account_id } = (await cashier.post(ACCOUNTS, { location_id, ...place })).body.data;
    const change = (changes: object, person = cashier) => person.put(`${ACCOUNTS}/${account_id}`, changes);
    expect((await change({ name: 'Terraza' })).status).toBe(200);
    expect(await change({ status: 'closed' })).toMatchObject({
      status: 403,
      body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
    });
    expect((await change({ status: 'closed' }, owner)).body.data).toMatchObject({ status: 'CLOSED' });
  }
});

test('a partly paid table cannot be closed before the rest is paid', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const bill = { account_name: 'Mesa 4', payment_status: 'PENDING' };
  // Two pieces at 1000 make a bill of 2000, paid below as 500 and 1500.
  const { sale, account_id } = (await shop.sell(product, 2, bill)).body.data;
  const pay = (amount: number) => {
    const payments = [{ payment_method_id: shop.cash, amount }];
    return shop.owner.post(`/api/pos-cash/sales/${sale.sale_id}/settle`, { payments });
  };
  const close = () => shop.owner.put(`${ACCOUNTS}/${account_id}`, { status: 'CLOSED' });
  await pay(500);
  expect(await close()).toMatchObject({
    status: 400,
    body: { message: 'Ya hay personas que pagaron su parte. Cobra el resto antes de cerrar la cuenta.' },
  });
  await pay(1500);
  expect((await close()).body.data).toMatchObject({ status: 'CLOSED' });
});

test('the breakdown counts what each payment method received', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const paid = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
  await shop.sell(product, 1, { payments: [paid(shop.cash, 400.1), paid(shop.card, 599.9)] });
  await shop.sell(product, 1);
  const credit = await shop.sell(product, 2, { payment_status: 'PENDING', sale_date: '2020-01-01 10:00:00' });
  const path = `/api/pos-cash/sales/${credit.body.data.sale.sale_id}/settle`;
  await shop.owner.post(path, { payments: [paid(shop.cash, 250)] });
  const twice = { payments: [paid(shop.cash, 400), paid(shop.cash, 600)] };
  const cancelled = await shop.sell(product, 1, twice);
  await shop.owner.post(`/api/pos-sales/${cancelled.body.data.sale.sale_id}/cancel`);

  const breakdown = async (query = '') => {
    const { body } = await shop.owner.get(`/api/pos-cash/dashboard/payment-methods${query}`);
    return body.data.map((row: Record<string, unknown>) => [
      row.payment_method_name,
      row.total_sales,
      row.total_received,
    ]);
  };
  // Cash is 400.1 + 1000 + 250 from three sales, the second one being paid in cash by default. The
  // cancelled sale, with 400 and 600, does not count.
  const all = [
    ['Efectivo', 3, 1650.1],
    ['Tarjeta', 1, 599.9],
  ];
  // The day is taken at UTC-5: at 02:00 UTC it is still the previous date there.
  const today = new Date(Date.now() - 5 * 3_600_000).toISOString().slice(0, 10);
  expect(await breakdown()).toEqual(all);
  expect(await breakdown(`?date=${today}&session_id=${shop.session_id}`)).toEqual(all);
  // The sale on credit is dated 2020, but its payment counts on the day the money came in.
  expect(await breakdown('?date=2020-01-01')).toEqual([]);

  // A payment for an earlier sale counts only in the session that receives it.
  await shop.owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);
  const { terminal_id } = shop;
  const next = await shop.owner.post('/api/pos-cash/sessions/open', { terminal_id });
  await shop.owner.post(path, { payments: [paid(shop.cash, 100)] });
  expect(await breakdown(`?session_id=${next.body.data.session.session_id}`)).toEqual([['Efectivo', 1, 100]]);
  expect(await breakdown(`?session_id=${shop.session_id}`)).toEqual(all);
  // A sale with two payments counts as one sale.
  expect(await breakdown()).toEqual([['Efectivo', 3, 1750.1], all[1]]);
  expect(await breakdown('?terminal_id=987654')).toEqual([]);

  // The first versions stored no payments for a sale that was paid in full.
  const early = await shop.sell(product, 2, { payments: [paid(shop.card, 2000)] });
  // Puts the sale into the early form: the method stands in the sale itself and its payment row is
  // gone. The upgrade has to restore 2000 by card, which makes 599.9 + 2000 = 2599.9 from two
  // sales.
  await db.run('UPDATE pos_sales SET payment_method_id = :card WHERE sale_id = :sale_id', {
    card: shop.card,
    sale_id: early.body.data.sale.sale_id,
  });
  await db.run('DELETE FROM pos_sale_payments WHERE sale_id = ?', [early.body.data.sale.sale_id]);
  await upgradePayments();
  expect(await breakdown()).toEqual([
    ['Efectivo', 3, 1750.1],
    ['Tarjeta', 2, 2599.9],
  ]);
});
