/*
 * Changes, cancels, restores, replaces and deletes stored sales, and checks what happens to their
 * money, goods and stock. The central rule is that payments counted by a closed register stay as
 * they are, while any difference goes into the session that is open now. Most tests create a shop
 * and a sale, change the sale through the API, and then read the amounts of one or more sessions.
 * The order of closing and opening registers matters, because it decides which session receives a
 * payment. The last tests do the same for credit sales that are partly paid.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { freezeClock } from '../support/clock.ts';
import { upgradePayments } from '../support/earlierPayments.ts';
import { findTableScans } from '../support/findTableScans.ts';
import { createSale } from '../support/sales.ts';
import { aColleague } from '../support/server.ts';
import { anOpenShop, aShop, type OpenShop } from '../support/shop.ts';

const SESSIONS = '/api/pos-cash/sessions';
/**
 * A past time for payments that were there before a change. Times are compared as text, which
 * works because this format sorts chronologically.
 */
const EARLIER = '2026-03-10 10:00:00';

const paid = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
/**
 * Closes without a count. The session defaults to the one that the shop was created with.
 */
const closeRegister = (shop: OpenShop, session = shop.session_id) =>
  shop.owner.post(`${SESSIONS}/${session}/close`);
const openRegister = async ({ owner, terminal_id }: OpenShop): Promise<number> =>
  (await owner.post(`${SESSIONS}/open`, { terminal_id })).body.data.session.session_id;

/** Sold amount and expected amount without the opening amount, in cash and by card. */
async function readSessionAmounts({ owner }: OpenShop, session: number) {
  const { methods } = (await owner.get(`${SESSIONS}/${session}`)).body.data;
  // Returns one pair per payment method, in the order of the session. Shops with both methods give
  // cash first and card second, while a terminal that takes just cash gives a single pair.
  return methods.map((method: Record<string, number>) => [
    method.sold_amount,
    Number(method.expected_amount) - Number(method.opening_amount),
  ]);
}

/** An earlier sale of two units at 1,000, paid by card, with functions to change its quantity. */
async function aSaleByCard(shop: OpenShop) {
  const [product_id = 0] = shop.products;
  const { body } = await shop.sell(product_id, 2, { payments: [paid(shop.card, 2000)] });
  const { sale_id } = body.data.sale;
  // Moves the payment into the past, so that a test can tell it from money that a later change
  // adds.
  await db.run('UPDATE pos_sale_payments SET received_at = ? WHERE sale_id = ?', [EARLIER, sale_id]);
  const path = `/api/pos-sales/${sale_id}`;
  const linesOf = (quantity: number) => [{ product_id, quantity, unit_price: 1000 }];
  return {
    sale_id,
    read: async () => (await shop.owner.get(path)).body.data,
    put: (changes: object) => shop.owner.put(path, changes),
    linesOf,
  };
}

test('payments in an open register can be split again, increased and reduced', async () => {
  const shop = await anOpenShop();
  const { cash, card, session_id } = shop;
  const { put, linesOf } = await aSaleByCard(shop);
  // The same 2,000 are divided differently. No money is added, so both parts keep the time of the
  // original payment.
  const divided = [paid(card, 800), paid(cash, 1200)];
  const { body } = await put({ payments: divided });
  expect(body.data.payments).toMatchObject(divided.map(each => ({ ...each, received_at: EARLIER })));
  expect(await readSessionAmounts(shop, session_id)).toEqual([
    [1200, 1200],
    [800, 800],
  ]);
  // An additional payment gets today's date, although the session of the sale is still the same.
  const grown = await put({ saleItems: linesOf(3), payments: [paid(cash, 3000)] });
  // The request has one entry of 3,000, but two payments are stored. The 2,000 received earlier
  // keep their time, now entirely in cash, and just the additional 1,000 are new.
  const [kept, added] = grown.body.data.payments;
  expect([kept, added]).toMatchObject([{ ...paid(cash, 2000), received_at: EARLIER }, paid(cash, 1000)]);
  expect(added.received_at > EARLIER).toBe(true);
  // Another payment by the same method on the same day is merged into one.
  const again = await put({ saleItems: linesOf(4), payments: [paid(cash, 2000), paid(cash, 2000)] });
  expect(again.body.data.payments).toMatchObject([paid(cash, 2000), paid(cash, 2000)]);
  await put({ saleItems: linesOf(3), payments: [paid(cash, 3000)] });
  expect(await readSessionAmounts(shop, session_id)).toEqual([
    [3000, 3000],
    [0, 0],
  ]);
  // Goes below the original 2,000, so the earlier payment itself shrinks. This is allowed because
  // its register is still open.
  await put({ saleItems: linesOf(1), payments: [paid(cash, 1000)] });
  expect(await readSessionAmounts(shop, session_id)).toEqual([
    [1000, 1000],
    [0, 0],
  ]);
});

test("payments counted by a closed register stay unchanged, and the difference goes into today's register", async () => {
  const shop = await anOpenShop();
  const { cash, card, session_id } = shop;
  const { read, put, linesOf } = await aSaleByCard(shop);
  const before = await read();
  await closeRegister(shop);
  const [counted] = (await read()).payments;
  // Closing the register changes nothing in the payment except that it is now marked as counted.
  expect(counted).toEqual({ ...before.payments[0], is_counted: true });

  const changed = 'El dinero que contó una caja cerrada conserva su valor y su método de pago';
  const closed = 'Debe abrir caja para la terminal antes de cobrar una venta';
  // The first four changes would alter the 2,000 by card that were counted. In the fourth the
  // total of 3,000 is right, but card covers just 1,000 of it. The last one keeps the counted
  // payment and fails for another reason: the additional 1,000 have no open register to go into.
  const refusals: [change: object, message: string][] = [
    [{ payments: [paid(cash, 2000)] }, changed],
    [{ payment_method_id: cash }, changed],
    [{ saleItems: linesOf(1), payments: [paid(card, 1000)] }, changed],
    [{ saleItems: linesOf(3), payments: [paid(card, 1000), paid(cash, 2000)] }, changed],
    [{ saleItems: linesOf(3), payments: [paid(card, 2000), paid(cash, 1000)] }, closed],
  ];
  for (const [change, message] of refusals) {
    // The change is part of both sides, so that a failure shows which case it was.
    expect({ change, ...(await put(change)) }).toMatchObject({ change, status: 400, body: { message } });
  }
  // Nothing is due, so no open session is needed.
  expect((await put({ saleItems: linesOf(2), payments: [paid(card, 2000)] })).status).toBe(200);

  // From here on there are two sessions, the closed one with the counted 2,000 and an open one
  // that can receive the difference.
  const today = await openRegister(shop);
  const more = { saleItems: linesOf(3), payments: [paid(card, 2000), paid(cash, 1000)] };
  // Receiving a payment needs access to the terminal.
  const stranger = await aColleague(shop.owner, 'cashier');
  expect((await stranger.put(`/api/pos-sales/${before.sale_id}`, more)).status).toBe(403);
  await put(more);
  // `payment_method_id` alone covers the remaining amount.
  const { body } = await put({ saleItems: linesOf(5), payment_method_id: card });
  // Five units cost 5,000, and 2,000 are already counted, so 3,000 remain for card. The 1,000 that
  // today's register had received in cash are not counted yet and become part of them.
  expect(body.data.payments).toMatchObject([counted, paid(card, 3000)]);
  expect(body.data.payments[1].received_at > EARLIER).toBe(true);
  expect(await readSessionAmounts(shop, session_id)).toEqual([
    [0, 0],
    [2000, 2000],
  ]);
  // The cash amount is back to 0, since the change of method moved those 1,000 to card within the
  // same open session.
  expect(await readSessionAmounts(shop, today)).toEqual([
    [0, 0],
    [3000, 3000],
  ]);
});

test('a payment that an earlier version stored without a register stays in the one that counted it', async () => {
  const shop = await anOpenShop();
  const { sale_id } = await createSale(shop, { terminal_id: shop.terminal_id });
  const put = (changes: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, changes);
  // Imitates the earlier rows. The upgrade has to find the session again before the register is
  // closed.
  await db.run('UPDATE pos_sale_payments SET session_id = NULL WHERE sale_id = ?', [sale_id]);
  await upgradePayments();
  await closeRegister(shop);
  // The payment counts as part of the closed register, so its method is fixed. The date of the
  // sale may still change, and this must not move the money out of the session.
  expect((await put({ payment_method_id: shop.card })).status).toBe(400);
  expect((await put({ sale_date: '2026-01-10' })).status).toBe(200);
  expect((await readSessionAmounts(shop, shop.session_id))[0]).toEqual([2000, 2000]);
});

test('a sale of the first versions can get more goods, and its payment stays in the closed register', async () => {
  const shop = await anOpenShop();
  const { cash, products, terminal_id } = shop;
  const { sale_id } = await createSale(shop, { terminal_id });
  // The first versions stored no payments for a sale that was paid in full.
  await db.run('DELETE FROM pos_sale_payments WHERE sale_id = ?', [sale_id]);
  await upgradePayments();
  await closeRegister(shop);
  const today = await openRegister(shop);
  // Both parts are in cash, but they are not merged: 2,000 belong to the closed session and 1,000
  // to today's. The request just states the total of 3,000.
  const { body } = await shop.owner.put(`/api/pos-sales/${sale_id}`, {
    saleItems: [{ product_id: products[0], quantity: 3, unit_price: 1000 }],
    payments: [paid(cash, 3000)],
  });
  expect(body).toMatchObject({
    message: 'POS sale updated successfully',
    data: { payments: [{ ...paid(cash, 2000), is_counted: true }, paid(cash, 1000)] },
  });
  expect((await readSessionAmounts(shop, shop.session_id))[0]).toEqual([2000, 2000]);
  expect((await readSessionAmounts(shop, today))[0]).toEqual([1000, 1000]);
});

test('a paid sale that is changed to credit keeps its payments, and only the rest can be paid', async () => {
  const shop = await anOpenShop();
  const { cash, card } = shop;
  const { put, linesOf } = await aSaleByCard(shop);
  const credit = { payment_status: 'PENDING', status: 'PENDING' };
  // The whole price has been paid, so there is no balance that could become a debt.
  expect(await put(credit)).toMatchObject({
    status: 400,
    body: { message: 'Esta cuenta ya no tiene saldo pendiente' },
  });
  await closeRegister(shop);
  // With five units the sale costs 5,000, which leaves 3,000 to be owed. The empty list of
  // payments does not remove the 2,000 that were counted, and no open register is needed because
  // no money is received.
  const lent = await put({ ...credit, saleItems: linesOf(5), payments: [] });
  expect(lent.body.data).toMatchObject({ ...credit, total_amount: 5000, payments: [paid(card, 2000)] });
  // Once it is a credit with a payment, the sale cannot lose goods again.
  expect((await put({ saleItems: linesOf(4) })).status).toBe(400);

  const today = await openRegister(shop);
  const whole = {
    payment_status: 'PAID',
    status: 'COMPLETED',
    payments: [paid(card, 2000), paid(cash, 3000)],
  };
  // The sum is right, but it would turn the counted 2,000 by card into cash.
  expect((await put({ ...whole, payments: [paid(cash, 5000)] })).status).toBe(400);
  // The list names all payments of the sale, and the server takes just the missing 3,000 as new
  // money for today's session.
  expect((await put(whole)).body.data).toMatchObject(whole);
  expect(await readSessionAmounts(shop, today)).toEqual([
    [3000, 3000],
    [0, 0],
  ]);
});

test("a cancelled sale that is restored is paid again, into today's register", async () => {
  const shop = await anOpenShop();
  const { put } = await aSaleByCard(shop);
  await closeRegister(shop);
  await put({ status: 'CANCELLED' });
  // Cancelling gave the money back, so restoring the sale means receiving it again, which is
  // impossible without an open register.
  expect((await put({ status: 'COMPLETED' })).status).toBe(400);
  const today = await openRegister(shop);
  expect((await put({ status: 'COMPLETED' })).status).toBe(200);
  const [yesterday, now] = [
    await readSessionAmounts(shop, shop.session_id),
    await readSessionAmounts(shop, today),
  ];
  // The second pair of each session is card. The cancelled payment no longer counts in the old
  // session, and the 2,000 appear in the new one.
  expect([yesterday[1], now[1]]).toEqual([
    [0, 0],
    [2000, 2000],
  ]);
});

test('a repeated change is applied once, and a change based on an outdated sale is refused', async () => {
  const shop = await anOpenShop();
  const { read, put, linesOf } = await aSaleByCard(shop);
  const [{ item_id: sold_item_id }] = (await read()).saleItems;
  // `request_id` marks repetitions of the same change, and `sold_item_id` names the line as it was
  // read at the start. The id is read once and is therefore outdated after the first change.
  const changeTo = (quantity: number) => ({
    request_id: `change to ${quantity}`,
    saleItems: linesOf(quantity).map(line => ({ ...line, sold_item_id })),
    payments: [paid(shop.card, quantity * 1000)],
  });
  const first = await put(changeTo(3));
  expect(first.status).toBe(200);
  // The same request id gets the same reply, even though its line id is outdated by now. A client
  // can repeat a request after a lost reply.
  expect((await put(changeTo(3))).body).toEqual(first.body);
  // This is a new request with the old line id, so it is based on a sale that has changed since.
  expect(await put(changeTo(4))).toMatchObject({
    status: 400,
    body: { message: 'Otra persona cambió la venta. Ábrela de nuevo.' },
  });
  expect((await read()).total_amount).toBe(3000);
});

test('a change is refused if the client knows another sale under the same id', async () => {
  const { read, put, linesOf } = await aSaleByCard(await anOpenShop());
  const before = await read();
  const { invoice_number, sale_date } = before;
  const change = (known_sale: object) =>
    put({ known_sale, saleItems: linesOf(3), payment_status: 'PENDING' });
  // Each case differs from the stored sale in one field, so number and date must both match. A
  // mismatch means that the id now belongs to another sale, and the reply is 404.
  for (const known of [
    { invoice_number, sale_date: '2026-01-05 10:00:00' },
    { invoice_number: 'F-1', sale_date },
  ])
    expect(await change(known)).toMatchObject({
      status: 404,
      body: { message: expect.stringMatching('El servidor ya no tiene esta venta') },
    });
  expect(await read()).toEqual(before);
  // The third unit is not paid for, which is possible because the change also turns the sale into
  // a credit.
  expect((await change({ invoice_number, sale_date })).status).toBe(200);
});

test('a sale line keeps its original package size, whatever happens to the presentation', async () => {
  const shop = await aShop({ products: [{ stock: 100 }] });
  const { company_id, cash } = shop;
  const product_id = shop.products[0] as number;
  const unit = { company_id, code: 'caja', name: 'Caja', symbol: 'cj', family: 'count' } as const;
  const { unit_id: presentation_unit_id } = await MeasurementUnit.create(unit);
  const box = { company_id, product_id, name: 'Caja', equivalence_units: 12, presentation_unit_id };
  const { presentation_id } = await ProductPresentation.create(box);
  const line = { product_id, presentation_id, quantity: 2, unit_price: 1000 };
  const { sale_id } = await createSale(shop, { saleItems: [line] });
  const put = async (...saleItems: object[]) => {
    // Each line has two boxes at 1,000, so the payment grows by 2,000 with every line.
    const payments = [paid(cash, saleItems.length * 2000)];
    const { body } = await shop.owner.put(`/api/pos-sales/${sale_id}`, { saleItems, payments });
    return body.data.saleItems.map((each: Record<string, number>) => each.presentation_equivalence_units);
  };
  // The presentation grows after the sale. A line that is sent without a size must keep the 12
  // units it was sold with.
  await ProductPresentation.update({ equivalence_units: 20 }, { presentation_id });
  expect(await put(line)).toEqual([12]);
  // An added box has the present size; the sold one keeps its own.
  expect(await put(line, { ...line, presentation_equivalence_units: 20 })).toEqual([12, 20]);
  await ProductPresentation.destroy({ presentation_id });
  expect(await put(line)).toEqual([12]);
  // Two boxes of 12 take 24 of the 100 units. The second line with 2 x 20 units has been removed
  // again by the last change and must have returned its stock.
  expect(await shop.stockOf(product_id)).toBe(76);
  const [kept] = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data.saleItems;
  // The presentation is deleted by now, so its size and unit symbol come from what the sale itself
  // has kept.
  expect(kept.presentation).toMatchObject({ equivalence_units: 12, presentationUnit: { symbol: 'cj' } });
  // Without a presentation the size is ignored.
  expect(await put({ ...line, presentation_id: null, presentation_equivalence_units: 12 })).toEqual([null]);
  // The two items are now single units, so 100 - 2 remain.
  expect(await shop.stockOf(product_id)).toBe(98);
});

test.each(['sold again as a new one', 'restored'])(
  'a cancelled sale that is %s takes the returned boxes',
  async way => {
    const shop = await anOpenShop({ products: [{ stock: 100 }] });
    const { company_id, owner, cash } = shop;
    const product_id = shop.products[0] as number;
    const tray = { company_id, product_id, name: 'Bandeja', equivalence_units: 30 };
    const { presentation_id } = await ProductPresentation.create(tray);
    const line = { product_id, presentation_id, quantity: 2, unit_price: 1000 };
    const { sale_id } = (await shop.sell(product_id, 2, { saleItems: [line] })).body.data.sale;
    await ProductPresentation.update({ equivalence_units: 12 }, { presentation_id });
    await owner.post(`/api/pos-sales/${sale_id}/cancel`);
    // The sale took 2 x 30 units, and cancelling returns just as many. With the present size of 12
    // the stock would be 64.
    expect(await shop.stockOf(product_id)).toBe(100);
    const [{ item_id: sold_item_id }] = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data.saleItems;
    const soldLine = { ...line, presentation_equivalence_units: 30 };
    const change = (...saleItems: object[]) => ({
      ...{ status: 'COMPLETED', payments: [paid(cash, 3000)] },
      // One more tray, of the present size.
      saleItems: [...saleItems, { ...line, quantity: 1, presentation_equivalence_units: 12 }],
    });
    // Names the sold line by its id. A new sale accepts this for a cancelled sale, but a change of
    // the cancelled sale itself does not, so restoring it below uses the line with its size alone.
    const named = change({ ...soldLine, sold_item_id });
    // Refused like a sale that another user cancelled while it was open at the counter.
    expect(await owner.put(`/api/pos-sales/${sale_id}`, named)).toMatchObject({
      status: 400,
      body: { message: 'Otra persona cambió la venta. Ábrela de nuevo.' },
    });
    const { status } =
      way === 'sold again as a new one'
        ? await shop.sell(product_id, 3, named)
        : await owner.put(`/api/pos-sales/${sale_id}`, change(soldLine));
    // Two trays of the sold size take 60 units and the additional tray of the present size takes
    // 12, so 28 of 100 remain in both ways.
    expect([status < 300, await shop.stockOf(product_id)]).toEqual([true, 28]);
  },
);

/** A cancelled sale of one unit, with a function that sells it again. `more` adds to the request. */
async function aCancelledSale(shop: OpenShop) {
  const [product_id = 0] = shop.products;
  const cancel = (sale_id: number) => shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  const read = async (sale_id: number) => (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  const { sale_id } = (await shop.sell(product_id, 1)).body.data.sale;
  await cancel(sale_id);
  // Sends the cancelled sale as it was read, but without `replaced_by`, as if the user knew of no
  // replacement. A test can put an invoice number there through `more` to confirm that she does.
  const sellAgain = (cancelled: object, more = {}) =>
    shop.sell(product_id, 1, { cancelled_sale: { ...cancelled, replaced_by: undefined, ...more } });
  return { cancelled: await read(sale_id), sellAgain, cancel, read };
}

test('a cancelled sale names the one that replaced it, and is only sold once more by a user who knows that', async () => {
  const shop = await anOpenShop();
  const { owner, cash } = shop;
  const { cancelled, sellAgain, cancel, read } = await aCancelledSale(shop);
  const { sale_id, saleItems } = cancelled;
  // Two tills at the same time.
  const replies = await Promise.all([sellAgain(cancelled), sellAgain(cancelled)]);
  // Either request may win, so the statuses are sorted. One sale is stored, and the other request
  // is refused with 409.
  expect(replies.map(({ status }) => status).sort()).toEqual([201, 409]);
  const { sale: second } = replies.find(({ status }) => status === 201)?.body.data ?? {};
  const replaced_by = { sale_id: second.sale_id, invoice_number: second.invoice_number };
  expect(await read(sale_id)).toMatchObject({ replaced_by });
  // The newest sale comes first in the list. It has no successor, while the cancelled one names
  // it.
  expect((await owner.get('/api/pos-sales')).body.data).toMatchObject([
    { replaced_by: null },
    { replaced_by },
  ]);

  // Other requests that would sell it again: with its lines only, and by reopening it.
  const [{ item_id: sold_item_id, product_id }] = saleItems;
  const line = { product_id, sold_item_id, quantity: 1, unit_price: 1000 };
  const refused = [
    await shop.sell(product_id, 1, { saleItems: [line] }),
    await owner.put(`/api/pos-sales/${sale_id}`, { status: 'COMPLETED', payments: [paid(cash, 1000)] }),
  ];
  const message = expect.stringContaining(`ya se vendió de nuevo: ${second.invoice_number}.`);
  for (const reply of refused) expect(reply).toMatchObject({ status: 409, body: { message } });

  // The sale that replaced it is cancelled and replaced in turn.
  await cancel(second.sale_id);
  // A replacement that was cancelled no longer counts, so the first sale can be sold again.
  expect(await read(sale_id)).toMatchObject({ replaced_by: null });
  const third = (await sellAgain(await read(second.sale_id))).body.data.sale;
  // The third sale was made from the second, yet the first one names it as well. The link follows
  // the chain to the sale that is still valid.
  for (const { sale_id } of [cancelled, second]) {
    expect(await read(sale_id)).toMatchObject({ replaced_by: { sale_id: third.sale_id } });
  }
  // The user has to name the current replacement. The second invoice is outdated and gives 409,
  // the third is accepted and allows one more sale.
  expect((await sellAgain(cancelled, { replaced_by: second.invoice_number })).status).toBe(409);
  expect((await sellAgain(cancelled, { replaced_by: third.invoice_number })).status).toBe(201);
});

test.runIf(db.dialect === 'sqlite')(
  'reading a cancelled sale scans no table, even if no sale was ever replaced',
  async () => {
    const { cancelled, read } = await aCancelledSale(await anOpenShop());
    // Records the SQL of the read without changing what it does. The spy is removed before the
    // statements are examined, so that it does not record further queries.
    const reads = vi.spyOn(db, 'selectArrays');
    await read(cancelled.sale_id);
    const statements = reads.mock.calls.map(([sql]) => sql);
    reads.mockRestore();
    const unusedIndex = ['pos_sales', 'ix_pos_sales_original_sale_id', '1000000 1000000'];
    expect(await findTableScans(statements, [unusedIndex])).toEqual([]);
  },
);

test('a sale that only has the key of a cancelled one does not count as its predecessor', async () => {
  const shop = await anOpenShop();
  const { cancelled, sellAgain, read } = await aCancelledSale(shop);
  const stranger = await anOpenShop();
  const foreign = { cancelled_sale: cancelled };
  // The sale itself is accepted. A predecessor from another company is ignored instead of refused.
  expect((await stranger.sell(stranger.products[0] ?? 0, 1, foreign)).status).toBe(201);
  // After a backup was restored, another sale got the key.
  expect((await sellAgain(cancelled, { sale_date: '2026-03-10T10:00:00' })).status).toBe(201);
  // Neither sale may be linked: the first belongs to another company, and the second was sent with
  // a date that is not the one of the cancelled sale.
  expect(await read(cancelled.sale_id)).toMatchObject({ replaced_by: null });
});

test('lines of a stored sale cannot be sold again in a new one, nor can deleted services', async () => {
  const shop = await anOpenShop();
  const { owner, company_id, cash } = shop;
  const { product_id } = await Product.create({ company_id, name: 'Corte', item_type: 'service' });
  const line = { product_id, quantity: 1, unit_price: 1000 };
  const change = { status: 'COMPLETED', saleItems: [line], payments: [paid(cash, 1000)] };
  const path = `/api/pos-sales/${(await shop.sell(product_id, 1, change)).body.data.sale.sale_id}`;
  // Reads the line id anew at each call, since a change of the sale can make an earlier one
  // outdated, and then sends it in a new sale.
  const sellAnew = async () => {
    const [{ item_id: sold_item_id }] = (await owner.get(path)).body.data.saleItems;
    return (await shop.sell(product_id, 1, { ...change, saleItems: [{ ...line, sold_item_id }] })).body
      .message;
  };
  // The stored sale is still valid, so its line cannot be sold a second time.
  expect(await sellAnew()).toBe('Otra persona cambió la venta. Ábrela de nuevo.');
  await owner.delete(`/api/products/${product_id}`);
  // The service is deleted, but the stored sale still holds it and can be saved again. After it is
  // cancelled, the goods would have to be sold anew, and then both ways fail with the same
  // message.
  expect((await owner.put(path, change)).status).toBe(200);
  await owner.post(`${path}/cancel`);
  const refusal = `Product not found: ${product_id}`;
  expect([await sellAnew(), (await owner.put(path, change)).body.message]).toEqual([refusal, refusal]);
});

test('a fractional quantity of a stored sale can stay, even if the presentation no longer allows fractions', async () => {
  const shop = await aShop({ products: [{ stock: 100 }] });
  const { company_id, cash } = shop;
  const product_id = shop.products[0] as number;
  const { presentation_id } = await ProductPresentation.create({ company_id, product_id, name: 'Caja' });
  const line = { product_id, presentation_id, quantity: 1.5, unit_price: 1000 };
  const { sale_id } = await createSale(shop, { saleItems: [line], payments: [paid(cash, 1500)] });
  // From now on the presentation allows whole quantities only, while the stored line has 1.5.
  await ProductPresentation.update({ allows_decimal_quantity: false, quantity_step: 1 }, { presentation_id });
  const put = async (quantity: number) => {
    const change = { saleItems: [{ ...line, quantity }], payments: [paid(cash, quantity * 1000)] };
    return (await shop.owner.put(`/api/pos-sales/${sale_id}`, change)).status;
  };
  // The changes run one after the other. The stored 1.5 may stay, and 2.5 is one whole step more,
  // but 2.2 is 0.7 more and fails. The last change stores 3, which leaves 97 of 100 in stock.
  expect([await put(1.5), await put(2.2), await put(2.5), await put(3)]).toEqual([200, 500, 200, 200]);
  expect(await shop.stockOf(product_id)).toBe(97);
});

test('a partly paid credit is deleted with its money, unless a closed register has counted it', async () => {
  const shop = await anOpenShop();
  const { owner, cash, session_id } = shop;
  // Sells two units on credit and receives 500 of the 2,000 in cash, then returns the path of the
  // sale.
  const lend = async () => {
    const { body } = await shop.sell(shop.products[0] ?? 0, 2, { payment_status: 'PENDING' });
    const { sale_id } = body.data.sale;
    await owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { payments: [paid(cash, 500)] });
    return `/api/pos-sales/${sale_id}`;
  };
  const [first, second] = [await lend(), await lend()];
  expect((await owner.delete(first)).status).toBe(200);
  // Both sales brought in 500. Deleting the first takes its part out of the open session, and the
  // 500 of the second remain.
  expect(await readSessionAmounts(shop, session_id)).toEqual([
    [500, 500],
    [0, 0],
  ]);
  await closeRegister(shop);
  // The same request fails after closing, because the session has counted the money. The payment
  // must still be there afterwards.
  expect((await owner.delete(second)).status).toBe(400);
  expect((await owner.get(second)).body.data.payments).toMatchObject([{ amount: 500 }]);
});

test('a cancelled sale is deleted while the register of its terminal is closed', async () => {
  const shop = await anOpenShop();
  const { owner, cash, location_id } = shop;
  const other = await owner.post('/api/pos-cash/terminals', {
    ...{ location_id, terminal_name: 'Caja 2' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  const { terminal_id } = other.body.data;
  const opened = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  const { sale_id } = await shop.lend(shop.products[0] ?? 0, 2);
  // The debt was made at the first terminal but is paid at the second, so the money lies in a
  // register other than that of the sale.
  await owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { terminal_id, payments: [paid(cash, 2000)] });
  // Closes the register of the terminal that sold. The one that received the money stays open, and
  // this is what makes cancelling and deleting possible.
  await closeRegister(shop);
  const path = `/api/pos-sales/${sale_id}`;
  expect((await owner.post(`${path}/cancel`)).status).toBe(200);
  expect((await owner.delete(path)).status).toBe(200);
  // The 2,000 have left the register that received them. It takes cash only, so there is a single
  // pair.
  expect(await readSessionAmounts(shop, opened.body.data.session.session_id)).toEqual([[0, 0]]);
});

/** A credit sale of three units at 1,000 with 800 paid by card; `isCounted` closes the session of that payment. */
async function aPartPaidCredit(isCounted = false) {
  // The cost of 600 at a price of 1,000 decides how payments are divided among the funds: 60
  // percent covers the cost and 40 percent is left. The 800 paid first give 480 and 320.
  const shop = await anOpenShop({ products: [{ price: 1000, cost: 600, stock: 100 }] });
  const { owner, cash, card, client_id, terminal_id } = shop;
  const [product_id = 0] = shop.products;
  const openCycle = async () =>
    (await owner.post('/api/pos-cash/operational-cycles/open', { terminal_id })).body.data.cycle_id;
  const cycles = [await openCycle()];
  const { body } = await shop.sell(product_id, 3, { payment_status: 'PENDING', client_id });
  const { sale_id } = body.data.sale;
  const settle = (payments: object[]) => owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { payments });
  await settle([{ ...paid(card, 800), notes: 'Abono de la mañana' }]);
  let session = shop.session_id;
  if (isCounted) {
    freezeClock();
    await closeRegister(shop);
    await owner.post(`/api/pos-cash/operational-cycles/${cycles[0]}/close`, {});
    // The clock is frozen, so without this step the second session and cycle would start at the
    // very moment at which the first ones ended.
    vi.setSystemTime(Date.now() + 60_000);
    // `readBooks` looks at this new session from now on, but at the funds of both cycles.
    session = await openRegister(shop);
    cycles.push(await openCycle());
  }
  const path = `/api/pos-sales/${sale_id}`;
  return {
    shop,
    settle,
    read: async () => (await owner.get(path)).body.data,
    put: (changes: object) => owner.put(path, changes),
    linesOf: (quantity: number) => [{ product_id, quantity, unit_price: 1000 }],
    /** Reads everything that the payments of the sale affect. */
    async readBooks() {
      const funds = await Promise.all(
        cycles.map(cycle => owner.get(`/api/pos-cash/fund-balances?operational_cycle_id=${cycle}`)),
      );
      const accounts = await owner.get('/api/credit-accounts');
      const { payments, payment_status, status } = (await owner.get(path)).body.data;
      // Contains amounts and states but no ids, because a test compares the books of two different
      // shops. For the same reason the method of the last payment is given as a yes or no.
      return {
        register: await readSessionAmounts(shop, session),
        funds: funds.map(({ body }) => body.data.map(({ balance }: { balance: number }) => balance)),
        accounts: accounts.body.data.map(({ sales, balance }: Record<string, number>) => [sales, balance]),
        sale: { payment_status, status, amounts: payments.map(({ amount }: { amount: number }) => amount) },
        isInCash: payments.at(-1).payment_method_id === cash,
      };
    },
  };
}

test.each([
  { what: 'a part of the rest', amount: 700, payment_status: 'PENDING' },
  { what: 'all of the rest', amount: 2200, payment_status: 'PAID' },
])('$what of a debt is booked the same way at the counter and on the credit accounts', async change => {
  const { amount, payment_status } = change;
  for (const isCounted of [false, true]) {
    // Two equal shops with equal debts, one for each way of paying.
    const [counter, accounts] = [await aPartPaidCredit(isCounted), await aPartPaidCredit(isCounted)];
    const { cash, card } = counter.shop;
    const payments = [paid(card, 800), paid(cash, amount)];
    // The counter sends the complete list of payments and the amount it knew to be paid, whereas
    // the credit accounts below send just the new payment.
    const { status } = await counter.put({
      ...{ payment_status, payments, paid_before: 800, saleItems: counter.linesOf(3) },
    });
    expect(status).toBe(200);
    await accounts.settle([paid(accounts.shop.cash, amount)]);
    const books = await counter.readBooks();
    expect(books).toEqual(await accounts.readBooks());
    expect(books.register[0]).toEqual([amount, amount]);
    // Shares of the funds for each payment. With 700 the second pair is 420 and 280, with 2,200 it
    // is 1,320 and 880.
    const [before, now] = [
      [480, 320],
      [amount * 0.6, amount * 0.4],
    ];
    // After a closed cycle, each cycle holds its own payment. Within a single cycle the shares add
    // up, for example to 480 + 420 = 900 and 320 + 280 = 600.
    expect(books.funds).toEqual(isCounted ? [before, now] : [[480 + amount * 0.6, 320 + amount * 0.4]]);
  }
});

test.each([false, true])(
  'a partly paid debt can get more goods and keeps its payments unchanged (counted: %s)',
  async isCounted => {
    const { shop, read, put, linesOf, readBooks } = await aPartPaidCredit(isCounted);
    const { cash, card } = shop;
    const [first] = (await read()).payments;
    expect(first).toMatchObject({ amount: 800, notes: 'Abono de la mañana' });

    // Sends no payments at all. The 800 stay untouched, and one sale with 5,000 - 800 = 4,200 is
    // owed.
    const more = await put({ payment_status: 'PENDING', status: 'PENDING', saleItems: linesOf(5) });
    expect(more.body.data).toMatchObject({
      total_amount: 5000,
      payment_status: 'PENDING',
      payments: [first],
    });
    expect((await readBooks()).accounts).toEqual([[1, 4200]]);
    // Repeating the known payment has the same effect as leaving it out and does not add a second
    // 800.
    const lent = await put({ saleItems: linesOf(6), payments: [paid(card, 800)], payment_status: 'PENDING' });
    expect(lent.body.data.payments).toEqual([first]);

    // Seven units cost 7,000, so 6,200 are new. The first payment must come back unchanged,
    // including its note.
    const whole = { payment_status: 'PAID', payments: [paid(card, 800), paid(cash, 6200)] };
    const { body } = await put({ ...whole, saleItems: linesOf(7), paid_before: 800 });
    expect(body.data).toMatchObject({ total_amount: 7000, payment_status: 'PAID', status: 'COMPLETED' });
    expect(body.data.payments).toEqual([first, expect.objectContaining(paid(cash, 6200))]);
  },
);

test('a partly paid debt cannot be reduced, and a paid one cannot be changed', async () => {
  const { shop, read, put, settle, linesOf } = await aPartPaidCredit();
  const { cash, card } = shop;
  const before = await read();
  const locked = 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.';
  const partly =
    'Esta cuenta fiada ya tiene abonos: solo recibe más productos y pagos, a nombre del mismo cliente.';
  const kept = 'Lo que ya se abonó a una cuenta fiada conserva su valor y su método de pago';
  const news = 'Otra caja recibió o devolvió dinero de esta venta. Revisa la cuenta y cobra de nuevo.';
  const rest = { payment_status: 'PAID', payments: [paid(card, 800), paid(cash, 2200)] };
  // The first four changes would take away goods, lower a price, or alter the client or the date.
  // The two with `kept` would change the method or the amount of the 800 already paid. In the last
  // three, `paid_before` is not exactly 800, whether lower, higher or not a number.
  const refusals: [change: object, message: string][] = [
    [{ saleItems: linesOf(2) }, partly],
    [{ saleItems: linesOf(4).map(line => ({ ...line, unit_price: 900 })) }, partly],
    [{ saleItems: linesOf(4), client_id: null }, partly],
    [{ saleItems: linesOf(4), sale_date: '2026-01-10' }, partly],
    [{ client_id: null }, locked],
    [{ payment_status: 'PENDING', payments: [paid(cash, 800)] }, kept],
    [{ payment_status: 'PAID', payments: [paid(card, 500), paid(cash, 2500)] }, kept],
    [{ ...rest, paid_before: 0 }, news],
    [{ ...rest, paid_before: 801 }, news],
    [{ ...rest, paid_before: 'x' }, news],
  ];
  for (const [change, message] of refusals) {
    // The message about a settled account comes with status 500, the others with 400.
    const status = message === locked ? 500 : 400;
    expect({ change, ...(await put(change)) }).toMatchObject({ change, status, body: { message } });
  }
  // A refused change must leave no trace, so the sale is compared as a whole.
  expect(await read()).toEqual(before);
  await settle([{ ...paid(cash, 2200), notes: 'Abono factura' }]);
  // Another terminal has received a payment since the sale was opened.
  expect((await put({ ...rest, paid_before: 800 })).body.message).toBe(news);
  // Without `paid_before` there is no outdated amount to report, so the reply names the other
  // reason: the debt has been settled.
  expect((await put({ ...rest, saleItems: linesOf(4) })).body.message).toBe(locked);
});

test('when two tills charge the same balance at once, one succeeds and the other is refused', async () => {
  const { shop, put, readBooks } = await aPartPaidCredit();
  const payments = [paid(shop.card, 800), paid(shop.cash, 2200)];
  const charge = { payment_status: 'PAID', payments, paid_before: 800 };
  // Both tills know of 800 paid and want to add 2,200. Whichever comes second finds 3,000 already
  // paid and gets 400.
  const replies = await Promise.all([put(charge), put(charge)]);
  expect(replies.map(({ status }) => status).toSorted()).toEqual([200, 400]);
  // The 2,200 are booked once, in the register as well as on the sale.
  expect(await readBooks()).toMatchObject({
    register: [
      [2200, 2200],
      [800, 800],
    ],
    sale: { amounts: [800, 2200] },
  });
});
