/*
 * Sends sales and payments to the point-of-sale API and checks what they leave in the database.
 * The shops come from `anOpenShop`, and the expected figures build on 50,000 in cash and 10 pieces
 * of a product in stock. Tests take snapshots with `readSaleEffects` and compare them with an
 * earlier one or with worked-out amounts. One shop, `stranger`, lives as long as the file: it
 * lends foreign keys to other tests and is itself the seller in the table of malformed sales, so
 * its state carries over between tests.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { aColleague, type Reply } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

/**
 * Awaited at the top level and not in a hook, because the table of `test.each` further down reads
 * `stranger.cash` while the file loads, before hooks run.
 */
const stranger = await anOpenShop();

/** Reads everything that a refused sale must not change. */
async function readSaleEffects({ company_id, session_id, stockOf, products }: OpenShop) {
  // Four scalar subqueries make one row. `held` adds up the expected amounts of the session's
  // payment methods, so money paid by card moves it as much as cash does.
  const [counted] = await db.select(
    `SELECT (SELECT COUNT(*) FROM pos_sales WHERE company_id = :company_id) AS sales,
       (SELECT COUNT(*) FROM pos_sale_accounts WHERE company_id = :company_id) AS accounts,
       (SELECT COUNT(*) FROM completed_requests WHERE company_id = :company_id) AS requests,
       (SELECT SUM(expected_amount) FROM pos_register_session_methods WHERE session_id = :session_id) AS held`,
    { company_id, session_id },
  );
  return { ...counted, stock: await stockOf(products[0] ?? 0) };
}

test('a sale that breaks a rule is refused with the reason, and leaves no trace', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const before = await readSaleEffects(shop);
  const { location_id, cash } = shop;
  const second = await shop.owner.post('/api/pos-cash/terminals', { location_id, terminal_name: 'Caja 2' });
  const closed = second.body.data.terminal_id;
  const item = { product_id: product, quantity: 1, unit_price: 1000 };
  // An entry holds the fields that replace those of a valid sale of 1,000, and a part of the
  // expected message. The payment of 999.49 is 0.51 short and refused, while a later test settles
  // a debt of 1,000 with 999.5. A quantity of 11 is one more than the stock.
  const refused: [object, string][] = [
    [{ terminal_id: closed }, 'Debe abrir caja para la terminal antes de cobrar una venta'],
    [{ payments: [{ payment_method_id: cash, amount: 999.49 }] }, 'Payments total must match sale total'],
    [{ payments: [{ payment_method_id: cash, amount: 500 }] }, 'Payments total must match sale total'],
    [{ payment_method_id: stranger.cash }, `Payment method not found: ${stranger.cash}`],
    [{ payment_method_id: undefined }, 'At least one payment is required'],
    [{ saleItems: [] }, 'At least one sale item is required'],
    [{ saleItems: 'rice' }, 'At least one sale item is required'],
    [
      { saleItems: [{ ...item, product_id: stranger.products[0] }] },
      `Product not found: ${stranger.products[0]}`,
    ],
    // After a backup was restored, a new product has the key of the one that was ordered.
    [
      { saleItems: [{ ...item, product_created_at: '2026-01-05 10:00:00' }] },
      `Product not found: ${product}`,
    ],
    [{ location_id: stranger.location_id }, 'Location not found'],
    [{ client_id: stranger.client_id }, 'Client not found'],
    [{ cashier_id: stranger.owner.user.user_id }, 'Cashier not found'],
    [{ account_id: 987_654 }, 'La cuenta no pertenece a la compañía'],
    [{ account_name: 'Mesa 4', saleItems: [{ ...item, quantity: 11 }] }, 'Insufficient stock'],
  ];
  // The request_id differs per case, so that no case can be taken for a repeat of another. `more`
  // stands on both sides of the comparison to show in a failure message which case broke.
  for (const [index, [more, message]] of refused.entries()) {
    const { status, body } = await shop.sell(product, 1, { request_id: `r${index}`, ...more });
    expect({ more, status, message: body.message }).toEqual({
      more,
      status: 400,
      message: expect.stringContaining(message),
    });
  }
  for (const terminal_id of [stranger.terminal_id, 987_654, 'abc']) {
    expect(await shop.sell(product, 1, { terminal_id })).toMatchObject({ status: 403 });
  }
  expect(await readSaleEffects(shop)).toEqual(before);
  // Counterpart of the refused case with another product_created_at: with the time that the API
  // itself reports, the same item is sold, so that refusal came from the time alone. It follows
  // the comparison above because this sale does change the figures.
  const [{ created_at }] = (await shop.owner.get('/api/products/dropdown/all')).body.data;
  const saleItems = [{ ...item, product_created_at: created_at }];
  expect((await shop.sell(product, 1, { saleItems })).status).toBe(201);
});

test.each([
  { saleItems: [{ quantity: -1 }] },
  { saleItems: [{ quantity: 0 }] },
  { saleItems: [{ quantity: 'many' }] },
  { saleItems: [{ quantity: 1e300 }] },
  { saleItems: [{ unit_price: -5 }] },
  { saleItems: [{ unit_price: { $gt: 0 } }] },
  { saleItems: [{ product_id: [1] }] },
  { payment_status: 'FREE' },
  { status: 'LOST' },
  { sale_date: 'yesterday' },
  { discount: 'all' },
  { payments: [{ payment_method_id: stranger.cash, amount: 1e15 }] },
  { tax: 1e12, total_amount: undefined },
])('the sale with %j is refused and leaves no trace', async wrong => {
  // With the stranger as the seller, `stranger.cash` in the table is a method of its own company,
  // so that row tests the amount and not a foreign key.
  const shop = stranger;
  const before = await readSaleEffects(shop);
  // Completes a partial item with valid values; the wrong value wins because it is spread last.
  // Rows without saleItems get one valid item, so the fault lies in their other fields.
  const saleItems = ((wrong.saleItems ?? [{}]) as object[]).map(item => ({
    product_id: shop.products[0],
    quantity: 1,
    unit_price: 1000,
    ...item,
  }));
  const { status, body } = await shop.sell(shop.products[0] ?? 0, 1, { ...wrong, saleItems });
  expect({ status, message: body.message }).toEqual({ status: 400, message: expect.any(String) });
  expect(await readSaleEffects(shop)).toEqual(before);
});

test('a repeated request gets the same response and sells once', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const request = { request_id: 'sale-1', client_id: shop.client_id };
  // The five requests start without waiting for one another, so repeats can arrive while the first
  // is still running.
  const replies = await Promise.all([...Array(5)].map(() => shop.sell(product, 2, request)));
  const [first] = replies as [Reply];
  for (const { status, body } of replies) expect([status, body]).toEqual([201, first.body]);
  // 10 pieces less 2 leave 8, and 50,000 plus 2 × 1,000 makes 52,000. A second sale would show as
  // 6 and 54,000.
  expect(await readSaleEffects(shop)).toMatchObject({ sales: 1, requests: 1, stock: 8, held: 52_000 });

  // The same request_id with a quantity of 3 instead of 2 is a conflict: the stored response is
  // not given to a request that differs.
  const other = await shop.sell(product, 3, request);
  expect(other).toMatchObject({
    status: 409,
    body: { message: 'This request_id belongs to another request' },
  });
  expect((await stranger.sell(stranger.products[0] ?? 0, 1, { request_id: 'sale-1' })).status).toBe(201);

  // A payment for a sale on credit is stored once, too.
  const credit = await shop.sell(product, 2, { payment_status: 'pending' });
  expect(credit.body.message).toBe('Cuenta/venta guardada como pendiente');
  const path = `/api/pos-cash/sales/${credit.body.data.sale.sale_id}/settle`;
  const payment = { request_id: 'pay-1', payments: [{ payment_method_id: shop.cash, amount: 500 }] };
  const paid = await Promise.all([...Array(3)].map(() => shop.owner.post(path, payment)));
  for (const { status, body } of paid) expect([status, body]).toEqual([200, paid[0]?.body]);
  expect(paid[0]?.body).toMatchObject({
    message: 'Abono registrado correctamente',
    data: { paid_before: 0, paid_now: 500, outstanding_amount: 1500, settled: false },
  });
  // The sale on credit added nothing to the register when it was made. The 500 was counted once,
  // as three payments would give 53,500.
  expect(await readSaleEffects(shop)).toMatchObject({ held: 52_500 });
});

test('a sale on credit is paid off once, never above what is owed', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const onCredit = async () =>
    (await shop.sell(product, 1, { payment_status: 'PENDING' })).body.data.sale.sale_id as number;
  const sale = await onCredit();
  const settle = (body: object, id: unknown = sale, { owner } = shop) =>
    owner.post(`/api/pos-cash/sales/${id}/settle`, body);
  const pay = (amount: unknown, payment_method_id = shop.cash) => ({
    payments: [{ payment_method_id, amount }],
  });
  // Building this array already sends the requests, so they run side by side, and the loop below
  // collects the replies. The sale owes 1,000: a payment of 1,000.5 is above that, and 0.4 counts
  // as nothing.
  const refused: [Promise<Reply>, string][] = [
    [settle({}), 'Debe seleccionar un método de pago y un valor para abonar'],
    [settle({ ...pay(0.4), payment_method_id: shop.cash }), 'El abono debe ser mayor a cero'],
    [settle(pay(-5)), 'Debe seleccionar un método de pago y un valor para abonar'],
    [settle(pay(1000.5)), 'El abono no puede ser mayor al saldo pendiente'],
    [settle(pay(10, 987_654)), 'La caja abierta no tiene configurado el método de pago seleccionado'],
    [settle(pay(10), 987_654), 'Cuenta fiada no encontrada'],
    [settle(pay(10), sale, stranger), 'Cuenta fiada no encontrada'],
    [settle(pay(10), 'abc'), 'ID de venta requerido'],
  ];
  for (const [reply, message] of refused) {
    expect(await reply).toMatchObject({ status: 400, body: { message } });
  }
  expect(await settle({ ...pay(10), terminal_id: stranger.terminal_id })).toMatchObject({ status: 403 });
  const elsewhere = { ...shop, owner: await aColleague(shop.owner, 'cashier') };
  expect(await settle(pay(10), sale, elsewhere)).toMatchObject({ status: 403 });

  // Without an amount the whole balance is paid. These requests carry no request_id, so the three
  // that come too late are not answered as repeats but refused, since nothing is owed any more.
  const replies = await Promise.all([...Array(4)].map(() => settle({ payment_method_id: shop.cash })));
  expect(replies.map(reply => reply.status).toSorted()).toEqual([200, 400, 400, 400]);
  expect(await PosSale.findByKey(sale)).toMatchObject({ payment_status: 'PAID', status: 'COMPLETED' });
  expect(await readSaleEffects(shop)).toMatchObject({ held: 51_000 });

  const almost = await settle(pay(999.5), await onCredit());
  expect(almost.body).toMatchObject({
    message: 'Cuenta liquidada correctamente',
    data: { settled: true, outstanding_amount: 0, sale: { payment_status: 'PAID', status: 'COMPLETED' } },
  });
});

test('a sale on credit that is opened again is saved with its changes, and paid into the open register', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000 }, { price: 300 }] });
  const { owner, products, terminal_id, session_id, cash, card } = shop;
  const [rice = 0, beans = 0] = products;
  const credit = await shop.sell(rice, 4, { payment_status: 'PENDING', client_id: shop.client_id });
  const { sale_id, invoice_number } = credit.body.data.sale;
  // The edit replaces the items: 1,000 + 2 × 300 − 50 − 100 = 1,450. Rice drops from 4 pieces to
  // 1, so 3 go back to stock.
  const saved = await owner.put(`/api/pos-sales/${sale_id}`, {
    saleItems: [
      { product_id: rice, quantity: 1, unit_price: 1000 },
      { product_id: beans, quantity: 2, unit_price: 300, discount: 50 },
    ],
    discount: 100,
    tax: 0,
    payment_status: 'PENDING',
    status: 'PENDING',
    payments: [],
  });
  expect(saved).toMatchObject({ status: 200, body: { data: { total_amount: 1450, payments: [] } } });

  const notes = `Abono factura ${invoice_number}`;
  const payments = [
    { payment_method_id: cash, amount: 1000, notes },
    { payment_method_id: card, amount: 450, notes },
  ];
  const settle = () =>
    owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { request_id: 'reopened', terminal_id, payments });
  const outcome = async () => ({
    sale: (await owner.get(`/api/pos-sales/${sale_id}`)).body.data,
    stock: [await shop.stockOf(rice), await shop.stockOf(beans)],
    register: (await owner.get(`/api/pos-cash/sessions/${session_id}`)).body.data,
  });
  const first = await settle();
  expect(first).toMatchObject({ status: 200, body: { message: 'Cuenta liquidada correctamente' } });
  const after = await outcome();
  // Rice ends at 10 − 1 = 9 and beans at 10 − 2 = 8. Cash gets 1,000 on top of the opening 50,000,
  // and the card 450. The sale itself carries the cash method, although two were used.
  expect(after).toMatchObject({
    sale: { payment_status: 'PAID', status: 'COMPLETED', payment_method_id: cash, payments },
    stock: [9, 8],
    register: {
      methods: [
        { payment_method_name: 'Efectivo', expected_amount: 51_000, sold_amount: 1000 },
        { payment_method_name: 'Tarjeta', expected_amount: 450, sold_amount: 450 },
      ],
    },
  });
  expect(await settle()).toMatchObject({ status: 200, body: first.body });
  expect(await outcome()).toEqual(after);
});

test('a sale over 0 leaves no debt, even if an earlier version stored it as unpaid', async () => {
  const shop = await anOpenShop({ products: [{ price: 0 }] });
  const { sale_id } = await shop.lend(shop.products[0] ?? 0, 1);
  const settled = { payment_status: 'PAID', status: 'COMPLETED' } as const;
  expect(await PosSale.findByKey(sale_id)).toMatchObject(settled);
  await PosSale.update({ payment_status: 'PENDING', status: 'PENDING' }, { sale_id });
  const payment = { payment_method_id: shop.cash, request_id: 'free-1' };
  expect(await shop.owner.post(`/api/pos-cash/sales/${sale_id}/settle`, payment)).toMatchObject({
    status: 400,
    body: { message: 'Esta cuenta ya no tiene saldo pendiente' },
  });
  // The payment was refused, yet the sale is now marked as paid. This correction has to survive
  // the refusal, so it must not be rolled back with it.
  expect(await PosSale.findByKey(sale_id)).toMatchObject(settled);
});

test('a payment above the total is stored and counted in the register as it was sent', async () => {
  const shop = await anOpenShop();
  const payments = [{ payment_method_id: shop.cash, amount: 5000, note: 'Billete de 5' }];
  const { body } = await shop.sell(shop.products[0] ?? 0, 1, { payments });
  expect(body).toMatchObject({
    message: 'Venta registrada y aplicada a caja correctamente',
    data: { register_session_id: shop.session_id, payments: [{ amount: 5000, notes: 'Billete de 5' }] },
  });
  // The full 5,000 joins the opening 50,000; the 4,000 above the total are not deducted.
  expect(await readSaleEffects(shop)).toMatchObject({ held: 55_000 });
});

test('a sale uses the session that it names only if that is open, of the company and accessible to the user', async () => {
  const shop = await anOpenShop();
  const sell = async (register_session_id: unknown) => {
    const more = { terminal_id: undefined, register_session_id };
    return (await shop.sell(shop.products[0] ?? 0, 1, more)).body.data.register_session_id;
  };
  expect(await sell(shop.session_id)).toBe(shop.session_id);
  // A foreign or malformed session does not stop the sale; it is made without a register.
  expect([await sell(stranger.session_id), await sell('abc')]).toEqual([null, null]);
  const before = await readSaleEffects(shop);
  const cashier = await aColleague(shop.owner, 'cashier');
  const sale = {
    location_id: shop.location_id,
    register_session_id: shop.session_id,
    payment_method_id: shop.cash,
    saleItems: [{ product_id: shop.products[0], quantity: 1, unit_price: 1000 }],
  };
  // Here the session is open and of the right company, but this user has no access to it, so the
  // sale is refused instead of being made without a register.
  expect((await cashier.post('/api/pos-cash/sales', sale)).status).toBe(403);
  expect(await readSaleEffects(shop)).toEqual(before);
  await shop.owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);
  // Closing comes last, since the steps above need an open session. Afterwards the same key is
  // ignored, as a foreign one is.
  expect(await sell(shop.session_id)).toBeNull();
});
