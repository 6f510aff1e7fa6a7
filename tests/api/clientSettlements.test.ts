/*
 * Pays what a client owes at the till and checks how the money spreads over her unpaid sales,
 * which payments are refused, and that none is booked twice. Most tests start from the same shop
 * with three debts, pay over the API and read the open balances afterwards. For cases that
 * requests alone cannot bring about, they write through the models, hold a database transaction
 * open or count statements on the database object.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { settleClient } from '../../server/services/sales/creditSettlementService.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

/** A shop to which Doña Rosa owes 3000, 2000 and 5000, the oldest debt first. */
async function aShopWithDebts() {
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 500 }] });
  const { client_id, products, terminal_id, cash } = shop;
  // Lent one after another, as the order of the sales decides which debt is paid first. At a price
  // of 1000, the quantities give the three debts.
  for (const quantity of [3, 2, 5]) await shop.lend(products[0] ?? 0, quantity);
  const form = { terminal_id, payment_method_id: cash, notes: 'Abono cuenta Doña Rosa' };
  // Extra members come last and replace those of the form. One that is undefined disappears from
  // the JSON, which is how a payment without a method is sent.
  const pay = (amount: unknown, more = {}) =>
    shop.owner.post(`/api/pos-cash/clients/${client_id}/settle`, { ...form, amount, ...more });
  return { shop, pay };
}

/**
 * The open balances in the order of the reply. A sale that is paid in full drops out of the list.
 */
const debtsOf = async ({ owner, client_id }: OpenShop) =>
  (await owner.get(`/api/credit-accounts/open/${client_id}`)).body.data.map(
    ({ balance }: { balance: number }) => balance,
  );

// The oldest debt is paid first: of 3500, the first sale takes 3000 and the second 500, so 1500
// and 5000 are left.
test.each([
  { amount: 1000, left: [2000, 2000, 5000] },
  { amount: 3500, left: [1500, 5000] },
  { amount: 10_000, left: [] },
])('of 10000 a client pays $amount, and owes $left', async ({ amount, left }) => {
  const { shop, pay } = await aShopWithDebts();
  const { body } = await pay(amount);
  expect(body.data).toEqual({ paid_now: amount, outstanding_amount: 10_000 - amount });
  expect(await debtsOf(shop)).toEqual(left);
  const session = (await shop.owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  // The session counts the money received, not the 10,000 that was sold on credit.
  expect(session.totals.net_sales_amount).toBe(amount);
});

test('a payment for one sale leaves the others as they are', async () => {
  const { shop, pay } = await aShopWithDebts();
  const [, second] = (await shop.owner.get(`/api/credit-accounts/open/${shop.client_id}`)).body.data;
  // The client owes far more than 2500, but this sale only 2000, and the rest must not flow to her
  // other sales.
  expect((await pay(2500, { sale_id: second.sale_id })).status).toBe(400);
  expect((await pay(1500, { sale_id: second.sale_id })).status).toBe(200);
  expect(await debtsOf(shop)).toEqual([3000, 500, 5000]);
});

test('a payment for a sale without a client names the sale, because the others belong to other customers', async () => {
  const { shop } = await aShopWithDebts();
  const { owner, products, terminal_id, cash: payment_method_id } = shop;
  await shop.lend(products[0] ?? 0, 3, null);
  const { sale_id } = await shop.lend(products[0] ?? 0, 1, null);
  // A client of 0 in the path stands for sales without a client.
  const pay = (more?: object) =>
    owner.post('/api/pos-cash/clients/0/settle', { terminal_id, payment_method_id, amount: 1000, ...more });
  // The requests run in this order. The one without a sale is refused and books nothing, then the
  // one that names the sale pays its 1000.
  expect([(await pay()).status, (await pay({ sale_id })).status]).toEqual([400, 200]);
  expect((await owner.get('/api/credit-accounts/open/0')).body.data).toMatchObject([{ balance: 3000 }]);
});

test('a payment is refused if the debt has changed since it was shown, until it is sent with the present debt', async () => {
  const { shop, pay } = await aShopWithDebts();
  // The debt that the till has shown goes along with the payment. Here it is still right, and 2000
  // remain.
  await pay(8000, { owed_before: 10_000 });
  const late = await pay(1000, { owed_before: 10_000 });
  expect(late.status).toBe(409);
  // Formatted amounts can contain non-breaking spaces, so all white space is made equal before the
  // comparison.
  expect(late.body.message.replace(/\s/g, ' ')).toBe(
    'Se debían $ 10.000, desde entonces se pagaron $ 8.000, y ahora se deben $ 2.000. Revisa si este abono ya está registrado.',
  );
  expect(await debtsOf(shop)).toEqual([2000]);
  // The refusal carries the present debt as members of the form, and sending them along makes the
  // same payment acceptable.
  expect((await pay(1000, late.body.data.now)).status).toBe(200);
});

test('a client who has the key of a lost one, because a backup was restored, gets neither sales nor payments of that one', async () => {
  const { shop, pay } = await aShopWithDebts();
  const { owner, client_id, products, sell } = shop;
  const [product = 0] = products;
  const { sale_id } = (await sell(product, 1)).body.data.sale;
  // The four ways in which a client's key reaches the server, each with the description of the
  // client that the sender knows.
  const requests = {
    paid: (more: object) => sell(product, 1, { client_id, ...more }),
    onCredit: (more: object) => sell(product, 1, { client_id, payment_status: 'PENDING', ...more }),
    changed: (more: object) => owner.put(`/api/pos-sales/${sale_id}`, { client_id, ...more }),
    payment: (more: object) => pay(1000, more),
  };
  // Differs from the present client in name and time of creation, while the requests still use her
  // key.
  const lost = { name: 'Don Luis', created_at: '2026-01-05 10:00:00' };
  for (const [name, send] of Object.entries(requests)) {
    const { status, body } = await send({ known_client: lost });
    // The name of the request is compared too, so that a failure tells which of the four it was.
    expect([name, status, body.message]).toEqual([name, 400, 'Client not found: Don Luis']);
  }
  expect(await debtsOf(shop)).toEqual([3000, 2000, 5000]);

  // A corrected name is still that of the same client.
  const [known_client] = (await owner.get('/api/clients/dropdown/all')).body.data;
  // The known client was read before this, so it carries the old name, and the requests must be
  // accepted all the same.
  await owner.put(`/api/clients/${client_id}`, { name: 'Rosa Díaz' });
  for (const [name, send] of Object.entries(requests))
    expect([name, (await send({ known_client })).status]).toEqual([name, expect.toSatisfy(is => is < 300)]);
  // The payment takes 1000 from the oldest debt and the sale on credit adds 1000 at the end. The
  // paid sale and the changed one add no debt.
  expect(await debtsOf(shop)).toEqual([2000, 2000, 5000, 1000]);
});

test('a client whom an earlier version has deleted can still pay her debts', async () => {
  const { shop, pay } = await aShopWithDebts();
  const [known_client] = (await shop.owner.get('/api/clients/dropdown/all')).body.data;
  // Marks the client as deleted directly in the table, with all three debts still open.
  await Client.update({ deleted_at: formatBusinessDateTime() }, { client_id: shop.client_id });
  expect((await pay(10_000, { known_client })).status).toBe(200);
  expect(await debtsOf(shop)).toEqual([]);
});

test('a payment on account is booked completely or not at all, and only once', async () => {
  const { shop, pay } = await aShopWithDebts();
  // Sent one after another: one more than the debt, nothing, text, no method, an invalid method,
  // and the terminal of another shop, which is the only one to get 403.
  const refused = [
    await pay(10_001),
    await pay(0),
    await pay('a lot'),
    await pay(4000, { payment_method_id: undefined }),
    await pay(4000, { payment_method_id: 0 }),
    await pay(4000, { terminal_id: (await anOpenShop()).terminal_id }),
  ];
  expect(refused.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400, 403]);
  expect(await debtsOf(shop)).toEqual([3000, 2000, 5000]);

  // Two terminals settle the whole debt at the same moment.
  const both = await Promise.all([pay(10_000), pay(10_000)]);
  // Sorted, because either of the two may win.
  expect(both.map(({ status }) => status).toSorted()).toEqual([200, 400]);
  // Nothing is owed any more, so both are refused, and the repeated request_id must not make the
  // second look like a booked payment.
  const again = await Promise.all([pay(1, { request_id: 'lost' }), pay(1, { request_id: 'lost' })]);
  expect(again.map(({ status }) => status)).toEqual([400, 400]);
  expect(await debtsOf(shop)).toEqual([]);
});

test('a debt that another till is just settling is not paid twice', async () => {
  const { shop, pay } = await aShopWithDebts();
  const { client_id, terminal_id, cash: payment_method_id, owner } = shop;
  const form = { terminal_id, payment_method_id, amount: 10_000 };
  let late: ReturnType<typeof pay> | undefined;
  // Keeps the first settlement uncommitted while the second request arrives, which would otherwise
  // depend on chance.
  await db.transaction(async () => {
    await settleClient(client_id, form, { ...owner.user, roles: ['admin'] });
    late = pay(10_000);
    // Gives the request up to 300 ms to get going. Waiting for its end alone could block forever,
    // as it may itself be waiting for this transaction.
    await Promise.race([late, pause(300)]);
  });
  expect((await late)?.status).toBe(400);
});

test('thousands of small debts are paid in as many statements as a few', async () => {
  const { shop, pay } = await aShopWithDebts();
  const { company_id, location_id, client_id, owner } = shop;
  const debt = { company_id, location_id, client_id, cashier_id: owner.user.user_id, total_amount: 10 };
  const lend = async (count: number) => {
    // The count is part of the number, so that calls with different counts do not produce the same
    // invoice numbers.
    const numbers = Array.from({ length: count }, (_, number) => `${company_id}-${count}-${number}`);
    const unpaid = { payment_status: 'PENDING', status: 'PENDING' } as const;
    await PosSale.createMany(numbers.map(invoice_number => ({ ...debt, ...unpaid, invoice_number })));
  };
  const countStatements = async (amount: number) => {
    // The spies still call the real methods, so the payment is really booked. They are removed
    // afterwards, so that the next count starts afresh.
    const asked = (['select', 'selectArrays', 'run'] as const).map(way => vi.spyOn(db, way));
    expect((await pay(amount)).status).toBe(200);
    const count = asked.flatMap(({ mock }) => mock.calls).length;
    vi.restoreAllMocks();
    return count;
  };
  const few = await countStatements(9000);
  await lend(2000);
  // After 9000, 1000 are left, and 2000 debts of 10 make it 21,000. Paying 20,995 settles all but
  // half of the last one, with no more statements than three debts needed.
  expect(await countStatements(20_995)).toBe(few);
  expect(await debtsOf(shop)).toEqual([5]);
});
