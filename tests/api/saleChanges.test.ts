/*
 * Checks what happens to a stored sale when it is changed, cancelled, restored or deleted.
 * Requests go through the HTTP API, and afterwards the tests compare the replies with stock, stock
 * movements, payments and the activity log. Two tables of cases cover accepted changes and the
 * rights that differences between the old and the new sale require. Most tests create a shop of
 * their own; the cases of the last group share one, so the order of grants and sales matters
 * there. The stranger's shop supplies ids and an owner that belong to another company.
 */
import { describe, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { StockMovement } from '../../server/model/catalog/stockMovement.ts';
import { Log } from '../../server/model/log.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { replaceGrants } from '../../server/services/access/resourceAccessGrantService.ts';
import { aSale, createCreditSale, createSale } from '../support/sales.ts';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop, aShop, type Shop } from '../support/shop.ts';

const stranger = await aShop();

/**
 * Gives the movements of a sale as one text such as OUT 2, IN 2. They are read in the order they
 * were stored, so a missing return, a second return and a wrong order all make the text differ.
 */
const movementsOf = async ({ sale_id }: { sale_id: number }) => {
  const rows = await StockMovement.findAll({
    where: { reference_id: sale_id },
    order: { movement_id: 'asc' },
  });
  return rows.map(row => `${row.movement_type} ${row.quantity}`).join(', ');
};

test('after a terminal has moved, additional goods leave the stock of the new location, and returned pieces go back to their own', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }] });
  const { owner, company_id, location_id, terminal_id, session_id, cash } = shop;
  const [product_id = 0] = shop.products;
  // The first three pieces come from the terminal's first location, which keeps 7. The session is
  // closed before the terminal moves, and a new one is opened afterwards.
  const { sale_id } = (await shop.sell(product_id, 3)).body.data.sale;
  const other = (await Location.create({ company_id, name: 'Bodega' })).location_id;
  await Inventory.create({ product_id, location_id: other, quantity: 4 });
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  await owner.put(`/api/pos-terminals/${terminal_id}`, { location_id: other });
  await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  const path = `/api/pos-sales/${sale_id}`;
  const change = async (quantity: number) => {
    const saleItems = [{ product_id, quantity, unit_price: 1000 }];
    return (await owner.put(path, { saleItems, payments: paidWith(cash, quantity * 1000) })).body.message;
  };
  const shelves = async () => {
    const rows = await Inventory.findAll({ where: { product_id }, order: { location_id: 'asc' } });
    return rows.map(({ quantity }) => quantity);
  };
  // Only the two added pieces come from Bodega, 4 to 2; the first three stay taken from the old
  // location.
  expect([await change(5), await shelves()]).toEqual(['POS sale updated successfully', [7, 2]]);
  // Eight pieces would need five from Bodega. It offers four: the two on its shelf and the two
  // this sale already holds there.
  expect(await change(8)).toBe('Insufficient stock for Arroz. Available quantity: 4');
  expect([await change(4), await shelves()]).toEqual(['POS sale updated successfully', [7, 3]]);
  // Naming a location moves the whole sale: three pieces return to the first location, and Bodega
  // gives all four.
  await owner.put(path, { location_id: other });
  expect(await shelves()).toEqual([10, 0]);
  await owner.put(path, { location_id });
  expect(await shelves()).toEqual([6, 4]);
  // Whatever places the six pieces were taken from, the cancellation has to leave the stock as it
  // was before the sale.
  await change(6);
  await owner.post(`${path}/cancel`);
  expect(await shelves()).toEqual([10, 4]);
});

test('of two simultaneous cancellations of a sale one succeeds, and its stock is returned once', async () => {
  const shop = await aShop();
  const sale = await createCreditSale(shop);
  const cancel = () => shop.owner.post(`/api/pos-sales/${sale.sale_id}/cancel`);
  // Both requests are sent before either reply is awaited, so they compete for the same sale.
  // Sorting the replies makes the check independent of which one wins.
  const replies = await Promise.all([cancel(), cancel()]);
  expect(replies.map(reply => [reply.status, reply.body.message]).sort()).toEqual([
    [200, 'POS sale cancelled successfully'],
    [400, 'POS sale is already cancelled'],
  ]);
  expect(replies.find(reply => reply.status === 200)?.body.data).toMatchObject({
    status: 'CANCELLED',
    payment_status: 'PENDING',
  });
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
  expect(await movementsOf(sale)).toBe('OUT 2, IN 2');
});

test('a sale can be cancelled even if the cash funds cannot be updated', async () => {
  const shop = await aShop();
  const { sale_id } = await createSale(shop);
  const log = vi.spyOn(console, 'error');
  // Without its table, recording the cash fund movement fails. The table gets its name back before
  // the first expect, so that a failed expectation does not leave it missing for other tests.
  await db.run('ALTER TABLE pos_cash_fund_movements RENAME TO away');
  const { status, body } = await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  await db.run('ALTER TABLE away RENAME TO pos_cash_fund_movements');
  expect({ status, sale: body.data.status }).toEqual({ status: 200, sale: 'CANCELLED' });
  // The error is logged and the reply stays 200, since the cancellation itself is already stored.
  expect(log).toHaveBeenCalledWith('Work after a stored change failed:', expect.any(Error));
  log.mockRestore();
});

test('the activity log lists all changes of a sale', async () => {
  const shop = await aShop();
  const { sale_id, invoice_number, total_amount } = await createSale(shop);
  const path = `/api/pos-sales/${sale_id}`;
  await shop.owner.get(path);
  await shop.owner.put(path, { discount: 500, total_amount: 1500 });
  await shop.owner.post(`${path}/cancel`);
  await shop.owner.delete(path);
  const where = { entity_type: 'pos_sale', entity_id: sale_id };
  const rows = await Log.findAll({ where, order: { log_id: 'asc' } });
  // Reading a sale is logged too, without a description, hence the check before JSON.parse. A
  // cancellation is logged as an update with its own action, and the entries remain after the sale
  // is deleted.
  expect(rows.map(row => [row.action, row.description && JSON.parse(row.description)])).toEqual([
    ['create', { invoice_number, total_amount }],
    ['view', null],
    ['update', { invoice_number, old_total: 2000, new_total: 1500 }],
    ['update', { action: 'cancelled', invoice_number }],
    ['delete', { invoice_number }],
  ]);
});

test('only an administrator cancels a sale or writes down a cancelled one', async () => {
  const shop = await aShop();
  const cashier = await aColleague(shop.owner, 'cashier', { location_id: shop.location_id });
  const cancelled = aSale(shop, { status: 'CANCELLED' });
  const { sale_id } = await createSale(shop);
  const refusal = { success: false, message: 'Only administrators can cancel POS sales' };
  // Cancelling has several ways in: the cancel request, a status in a change and a new sale that
  // starts as cancelled. The unknown id 999999 gives the same 403, so the right is checked before
  // a missing sale is reported.
  const replies = [
    await cashier.post(`/api/pos-sales/${sale_id}/cancel`),
    await cashier.post('/api/pos-sales/999999/cancel'),
    await cashier.put(`/api/pos-sales/${sale_id}`, { status: 'CANCELLED' }),
    await cashier.post('/api/pos-sales', cancelled),
    await cashier.post('/api/pos-cash/sales', cancelled),
  ];
  for (const reply of replies) expect(reply).toMatchObject({ status: 403, body: refusal });
  const { status } = await shop.owner.put(`/api/pos-sales/${sale_id}`, { status: 'CANCELLED' });
  expect(status).toBe(200);
  expect((await shop.owner.post('/api/pos-sales', cancelled)).status).toBe(201);
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
});

test('a sale is deleted with its lines and payments, unless it is completed and paid', async () => {
  const shop = await aShop();
  const paid = await createSale(shop);
  const credit = await createCreditSale(shop);
  const remove = ({ sale_id }: { sale_id: number }) => shop.owner.delete(`/api/pos-sales/${sale_id}`);
  expect(await remove(paid)).toMatchObject({
    status: 400,
    body: { message: 'Cannot delete a completed and paid sale' },
  });
  // After its cancellation the paid sale can be deleted. Its goods are already back then, so the
  // deletion must not return them again.
  await shop.owner.post(`/api/pos-sales/${paid.sale_id}/cancel`);
  for (const sale of [paid, credit]) {
    const { status, body } = await remove(sale);
    expect({ status, body }).toEqual({
      status: 200,
      body: { success: true, message: 'POS sale deleted successfully' },
    });
  }
  expect(await shop.stockOf(shop.products[0] as number)).toBe(10);
  expect(await movementsOf(paid)).toBe('OUT 2, IN 2');
  // Table names cannot be bound as parameters, so they are inserted from this fixed list; the ids
  // are bound.
  for (const table of ['pos_sales', 'pos_sale_items', 'pos_sale_payments']) {
    const sales = [paid.sale_id, credit.sale_id];
    expect(await db.select(`SELECT sale_id FROM ${table} WHERE sale_id IN (:sales)`, { sales })).toEqual([]);
  }
});

test('a sale on credit is deleted only with the right to delete sales, and by an administrator once it has received money', async () => {
  const shop = await anOpenShop();
  const { owner, cash, products } = shop;
  const permissions = ['posOrders.delete', 'posOrders.update'];
  await owner.post('/api/roles', { name: 'borrador', permissions });
  const remover = await aColleague(owner, 'borrador', { location_id: shop.location_id });
  await owner.post('/api/roles', { name: 'corrector', permissions: ['posOrders.update'] });
  const corrector = await aColleague(owner, 'corrector', { location_id: shop.location_id });
  const sell = async (more?: object) =>
    (await shop.sell(products[0] as number, 1, more)).body.data.sale.sale_id;
  const [paid, lent] = [await sell(), await sell({ payment_status: 'PENDING' })];
  await owner.post(`/api/pos-cash/sales/${lent}/settle`, { payments: paidWith(cash, 500) });
  // Setting only the status to PENDING does not open the way to a deletion: it is still refused
  // with 400.
  expect((await remover.put(`/api/pos-sales/${paid}`, { status: 'PENDING' })).status).toBe(200);
  expect((await remover.delete(`/api/pos-sales/${paid}`)).status).toBe(400);
  // This sale has received 500, so the right to delete is not enough here; the owner deletes it at
  // the end.
  expect((await remover.delete(`/api/pos-sales/${lent}`)).status).toBe(403);
  const unpaid = await sell({ payment_status: 'PENDING' });
  expect((await corrector.delete(`/api/pos-sales/${unpaid}`)).status).toBe(403);
  expect((await remover.delete(`/api/pos-sales/${unpaid}`)).status).toBe(200);
  expect((await owner.delete(`/api/pos-sales/${lent}`)).status).toBe(200);
});

test('a sale of another company is not found, whatever the request', async () => {
  const { sale_id } = await createSale(await aShop());
  const { owner } = stranger;
  const found = 'Error fetching POS sale: POS sale not found';
  const path = `/api/pos-sales/${sale_id}`;
  // Reading and deleting answer with a prefix before the message, changing and cancelling without
  // it; the status is 404 in all four cases. An id that is not a number gives 400 instead.
  expect(await owner.get(path)).toMatchObject({ status: 404, body: { message: found } });
  expect(await owner.delete(path)).toMatchObject({ status: 404, body: { message: found } });
  const missing = { status: 404, body: { message: 'POS sale not found' } };
  expect(await owner.put(path, { notes: 'mine' })).toMatchObject(missing);
  expect(await owner.post(`${path}/cancel`)).toMatchObject(missing);
  const invalid = { status: 400, body: { message: 'Valid sale ID is required' } };
  expect(await owner.get('/api/pos-sales/abc')).toMatchObject(invalid);
});

/**
 * One case of the table below. change and becomes are functions because the ids of products and
 * payment methods exist only after the test has created its shop. becomes needs to name only the
 * fields that matter, as it is compared with toMatchObject.
 */
interface Change {
  what: string;
  change: (shop: Shop) => object;
  becomes: (shop: Shop) => object;
  /** Stock of the two products afterwards; there were ten of each. */
  stock?: [number, number];
}

/**
 * Tests further up use this constant too, which works because their bodies run only after the
 * module has been evaluated.
 */
const paidWith = (payment_method_id: number, amount: number) => [{ payment_method_id, amount }];

test.each<Change>([
  {
    what: 'notes alone leave everything else',
    // An empty status and a null payment status count as not given, so the payments stay as they
    // were.
    change: () => ({ notes: 'Para llevar', status: '', payment_status: null }),
    becomes: ({ cash, card }) => ({
      notes: 'Para llevar',
      total_amount: 2000,
      payments: [...paidWith(cash, 1500), ...paidWith(card, 500)],
    }),
  },
  {
    what: 'another method takes over the whole payment',
    // Only the method is sent; the two payments of 1500 and 500 are merged into one of 2000.
    change: ({ card }) => ({ payment_method_id: card }),
    becomes: ({ card }) => ({ payment_method_id: card, payments: paidWith(card, 2000) }),
  },
  {
    what: 'new lines take other stock',
    change: ({ products, cash }) => ({
      saleItems: [{ product_id: products[1], quantity: 3, unit_price: 100 }],
      discount: 0,
      tax: 0,
      payments: paidWith(cash, 300),
    }),
    becomes: ({ cash }) => ({ subtotal: 300, total_amount: 300, payments: paidWith(cash, 300) }),
    stock: [10, 7],
  },
  {
    what: 'new lines of the same total leave the payments',
    // 4 × 500 is again 2000, so no payments have to be sent.
    change: ({ products }) => ({ saleItems: [{ product_id: products[1], quantity: 4, unit_price: 500 }] }),
    becomes: ({ cash, card }) => ({ payments: [...paidWith(cash, 1500), ...paidWith(card, 500)] }),
    stock: [10, 6],
  },
  {
    what: 'goods that were sold without a cost keep that, though the catalog has one by now',
    // A cost of 0 is a stored value here and must not be replaced by the cost in the catalog.
    change: ({ products }) => ({
      saleItems: [{ product_id: products[0], quantity: 2, unit_price: 1000, cost_price: 0 }],
    }),
    becomes: () => ({ saleItems: [{ cost_price: 0 }] }),
  },
  {
    what: 'money that no register has taken is owed again on credit',
    change: () => ({ payment_status: 'PENDING', status: 'PENDING' }),
    becomes: () => ({ payment_status: 'PENDING', payment_method_id: null, payments: [] }),
  },
])('when a sale is changed, $what', async ({ change, becomes, stock = [8, 10] }) => {
  // There are ten pieces of both products; the sale takes two of the first, which gives the
  // default of 8 and 10.
  const shop = await aShop({ products: [{}, {}] });
  const { cash, card, products } = shop;
  const sale = await createSale(shop, { payments: [...paidWith(cash, 1500), ...paidWith(card, 500)] });
  const { status, body } = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, change(shop));
  expect({ status, message: body.message }).toEqual({
    status: 200,
    message: 'POS sale updated successfully',
  });
  expect(body.data).toMatchObject(becomes(shop));
  // stockOf is passed without its object, so it must not depend on this, and it also receives the
  // index from map.
  expect(await Promise.all(products.map(shop.stockOf))).toEqual(stock);
});

test('the discount of the sale itself stays when only its lines change', async () => {
  const shop = await aShop();
  const [product_id] = shop.products;
  const line = { product_id, quantity: 2, unit_price: 1000, discount: 100 };
  const sale = await createSale(shop, { payment_status: 'PENDING', saleItems: [line], discount: 300 });
  // The stored discount is the sum of the line's 100 and the sale's own 300. The new line has no
  // discount, so 300 remains and the total is 1000 - 300 = 700.
  expect(sale.discount).toBe(400);
  const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
  const { body } = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, { saleItems });
  expect(body.data).toMatchObject({ discount: 300, total_amount: 700 });
});

test('a refused change tells why and changes nothing', async () => {
  const shop = await aShop({ products: [{ stock: 5 }] });
  const product_id = shop.products[0] as number;
  const { location_id: empty } = await Location.create({ company_id: shop.company_id, name: 'Empty' });
  const sale = await createSale(shop);
  const line = { product_id, quantity: 1, unit_price: 1000 };
  // The shop has 5 pieces, of which the sale took 2. Six are refused with 5 available, because the
  // sale's own pieces count as free. A new total and a new discount are each refused when sent
  // alone, 30 February has the right form but is no date, and the 40,000 letters ñ take 80,000
  // bytes in UTF-8.
  const refusals: [change: object, status: number, message: string][] = [
    [{ saleItems: [] }, 400, 'At least one sale item is required'],
    [{ saleItems: [{ ...line, product_id: 999_999 }] }, 404, 'Product not found: 999999'],
    [{ saleItems: [line] }, 400, 'Payments total must match sale total'],
    [{ saleItems: [{ ...line, quantity: 6 }] }, 400, 'Insufficient stock for Arroz. Available quantity: 5'],
    [{ location_id: empty }, 400, 'Insufficient stock for Arroz. Available quantity: 0'],
    [{ location_id: stranger.location_id }, 400, 'Location not found'],
    [{ client_id: stranger.client_id }, 400, 'Client not found'],
    [{ payment_method_id: stranger.cash }, 404, `Payment method not found: ${stranger.cash}`],
    [{ payments: paidWith(shop.cash, 5) }, 400, 'Payments total must match sale total'],
    [{ total_amount: 1500 }, 400, 'Sale total must match its lines, discount and tax'],
    [{ discount: 500 }, 400, 'Sale total must match its lines, discount and tax'],
    [{ payment_status: 'LATER' }, 400, 'Invalid payment status. Must be PAID or PENDING'],
    [{ sale_date: 'yesterday' }, 400, 'Validation failed: sale_date must be a dateTime'],
    [{ sale_date: '2026-02-30 10:00' }, 400, 'Validation failed: sale_date must be a dateTime'],
    [{ notes: 'ñ'.repeat(40_000) }, 400, 'Validation failed: notes is too long'],
  ];
  for (const [change, status, message] of refusals) {
    const reply = await shop.owner.put(`/api/pos-sales/${sale.sale_id}`, change);
    // The change is part of the compared object so that a failure shows which case it belongs to.
    expect({ change, status: reply.status, message: reply.body.message }).toEqual({
      change,
      status,
      message,
    });
  }
  // After all refusals the sale must read as it did at first. The single OUT 2 shows that no stock
  // was taken and given back on the way.
  const { body } = await shop.owner.get(`/api/pos-sales/${sale.sale_id}`);
  expect(body.data).toEqual(sale);
  expect(await shop.stockOf(product_id)).toBe(3);
  expect(await movementsOf(sale)).toBe('OUT 2');
});

test('a cancelled sale can be restored only as a completed one, and only while its stock is available', async () => {
  const shop = await aShop({ products: [{ stock: 2 }] });
  const product_id = shop.products[0] as number;
  const { sale_id } = await createSale(shop);
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`);
  const cancelled = { status: 400, body: { message: 'Cannot update a cancelled sale' } };
  expect(await put({ notes: 'x' })).toMatchObject(cancelled);
  // The cancellation had returned both pieces. With one of them gone, restoring the sale fails,
  // since it takes its two pieces anew.
  await Inventory.update({ quantity: 1 }, { product_id });
  const short = { status: 400, body: { message: 'Insufficient stock for Arroz. Available quantity: 1' } };
  expect(await put({ status: 'COMPLETED' })).toMatchObject(short);
  await Inventory.update({ quantity: 2 }, { product_id });
  expect((await put({ status: 'COMPLETED' })).body.data).toMatchObject({ status: 'COMPLETED' });
  expect(await shop.stockOf(product_id)).toBe(0);
});

test('a sale on credit can become paid only with its payment', async () => {
  const shop = await aShop();
  const { sale_id } = await createCreditSale(shop);
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  const paid = { payment_status: 'PAID', status: 'COMPLETED' };
  const unpaid = { status: 400, body: { message: 'Payments total must match sale total' } };
  expect(await put(paid)).toMatchObject(unpaid);
  const { status, body } = await put({ ...paid, payments: paidWith(shop.cash, 2000) });
  expect(status).toBe(200);
  expect(body.data).toMatchObject({ ...paid, payment_method_id: shop.cash, payments: [{ amount: 2000 }] });
});

test.each([
  { what: 'partly paid', amount: 500 },
  { what: 'paid off', amount: 2000 },
])('a sale on credit that is $what changes its notes alone, and can be cancelled', async ({ amount }) => {
  const shop = await anOpenShop();
  const { sale_id } = await createCreditSale(shop);
  const payments = [{ payment_method_id: shop.cash, amount, notes: 'ABONO cuenta Doña Rosa' }];
  const { terminal_id } = shop;
  await shop.owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { terminal_id, payments });
  const put = (change: object) => shop.owner.put(`/api/pos-sales/${sale_id}`, change);
  // Once money was settled, a new total is refused along with the notes sent beside it. Notes
  // alone pass and keep the payment, including its own note.
  expect(await put({ total_amount: 1, notes: 'x' })).toMatchObject({
    status: 500,
    body: {
      message: 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.',
    },
  });
  expect((await put({ notes: 'Paga el viernes' })).body.data.payments).toMatchObject(payments);
  expect((await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`)).status).toBe(200);
});

test('a cashier without the right to give credit cannot change a paid sale into one on credit', async () => {
  const shop = await aShop();
  const { company_id, location_id, owner } = shop;
  const { terminal_id } = await PosTerminal.create({ location_id, terminal_name: 'Caja' });
  const cashier = await aColleague(owner, 'cashier');
  const { sale_id } = await createSale(shop);
  // The sale gets its terminal only now, and that terminal's grants decide what the cashier may do
  // with it.
  await owner.put(`/api/pos-sales/${sale_id}`, { terminal_id });
  const giveCredit = (who: Person) => who.put(`/api/pos-sales/${sale_id}`, { payment_status: 'PENDING' });
  const scope = { company_id, resource_type: 'posTerminal', resource_id: terminal_id };
  await replaceGrants(scope, [{ user_id: cashier.user.user_id, actions: ['session.open'] }]);
  expect(await giveCredit(cashier)).toMatchObject({
    status: 403,
    body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
  });
  expect((await giveCredit(owner)).status).toBe(200);
  // The owner has made it a credit sale, so the same request from the cashier changes nothing and
  // needs no right.
  expect((await cashier.put(`/api/pos-sales/${sale_id}`, { payment_status: 'PENDING' })).status).toBe(200);
});

test('a cashier without the right to give credit at a terminal cannot bypass this by another one', async () => {
  const shop = await anOpenShop({ products: [{ stock: 100 }] });
  const { company_id, location_id, terminal_id: strict, owner } = shop;
  const { terminal_id: free } = await PosTerminal.create({ location_id, terminal_name: 'Bar' });
  const cashier = await aColleague(owner, 'cashier', { location_id });
  const scope = { company_id, resource_type: 'posTerminal', resource_id: strict };
  // Grants are set at the strict terminal only; the free one has none, and there the cashier may
  // give credit.
  const grant = (actions: string[]) => replaceGrants(scope, [{ user_id: cashier.user.user_id, actions }]);

  const credit = { payment_status: 'PENDING' };
  // Keeps the payment that was already received.
  const moreLent = {
    ...credit,
    saleItems: [{ product_id: shop.products[0], quantity: 3, unit_price: 1000 }],
    payments: paidWith(shop.cash, 2000),
  };
  const sell = (path: string, terminal_id?: number) =>
    cashier.post(path, aSale(shop, { ...credit, terminal_id }));
  const change = async (earlier: object, changes: object) =>
    cashier.put(`/api/pos-sales/${(await createSale(shop, earlier)).sale_id}`, changes);
  // Tries new sales at the strict terminal or without a named one, sales moved away from it with
  // 1000 left on credit, a credit sale moved to it, and a cancelled credit sale restored. The
  // statuses come back in this order.
  const ways = async () => {
    const replies = [
      await sell('/api/pos-sales', strict),
      await sell('/api/pos-sales'),
      await sell('/api/pos-cash/sales'),
      await change({ terminal_id: strict }, { ...moreLent, terminal_id: free }),
      await change({ terminal_id: strict }, { ...moreLent, terminal_id: null }),
      await change({ terminal_id: free, ...credit }, { terminal_id: strict }),
      await change({ terminal_id: strict, ...credit, status: 'CANCELLED' }, { status: 'COMPLETED' }),
    ];
    return replies.map(({ status }) => status);
  };
  await grant(['session.open']);
  expect(await ways()).toEqual([403, 403, 403, 403, 403, 403, 403]);
  expect((await sell('/api/pos-sales', free)).status).toBe(201);
  // Credit alone would not cover the sales that move to another terminal; leaving one also needs
  // the right to lower quantities.
  await grant(['sale.credit.create', 'cart.quantity.decrease']);
  expect(await ways()).toEqual([201, 201, 201, 200, 200, 200, 200]);
});

test('a location without a terminal does not bypass it either', async () => {
  const shop = await anOpenShop();
  const { owner, terminal_id, company_id } = shop;
  const cashier = await aColleague(owner, 'cashier', { location_id: shop.location_id });
  const { location_id } = await Location.create({ company_id, name: 'Bodega' });
  const product_id = shop.products[0] as number;
  // Bodega has goods but no terminal. The grants at the shop's terminal still keep the cashier
  // from giving credit there, while the owner can do so.
  await Inventory.create({ product_id, location_id, quantity: 10 });
  const grants = [{ user_id: cashier.user.user_id, actions: ['session.open'] }];
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });
  const lent = aSale(shop, { location_id, payment_status: 'PENDING' });
  for (const path of ['/api/pos-sales', '/api/pos-cash/sales']) {
    expect((await cashier.post(path, lent)).status).toBe(403);
    expect((await owner.post(path, lent)).status).toBe(201);
  }
});

// The setup runs in the body of describe, because the cases below already contain ids when they
// are registered. They share this shop, hence the stock of 1000.
describe('changing a saved sale needs the right for each difference', async () => {
  const shop = await anOpenShop({ products: [{ stock: 1000 }] });
  const { owner, company_id, location_id, terminal_id, cash, card, client_id } = shop;
  const [product_id = 0] = shop.products;
  const other = await Client.create({ company_id, name: 'Don Pedro' });
  const { terminal_id: bar } = await PosTerminal.create({ location_id, terminal_name: 'Bar' });
  const cashier = await aColleague(owner, 'cashier', { location_id });

  const linesOf = (quantity: number) => [{ product_id, quantity, unit_price: 1000 }];
  // Replaces the cashier's rights at both terminals. session.open is in the list in any case, so
  // that the cashier has an entry there even without further rights.
  const grant = (actions: readonly string[]) =>
    Promise.all(
      [terminal_id, bar].map(terminal_id =>
        owner.put('/api/pos-cash/terminals/access-grants', {
          terminal_id,
          grants: [{ user_id: cashier.user.user_id, actions: ['session.open', ...actions] }],
        }),
      ),
    );
  const PAID = { payment_status: 'PAID', payments: paidWith(cash, 3000) };
  const LENT = { payment_status: 'PENDING', client_id };
  const [TAKE, LEND] = ['cart.quantity.decrease', 'sale.credit.create'];

  // The last column holds the rights a change needs: none, some, or an administrator whatever the
  // cashier was granted. In 'a balance on credit' 5 × 1000 less the 3000 received leaves 2000
  // owed, which takes the right to give credit. Adding a client to a debt needs that right as
  // well, but replacing or removing the client needs an administrator.
  test.each<[what: string, sold: object, change: object, rights: string[] | 'administrator']>([
    ['more goods', PAID, { saleItems: linesOf(4), payments: paidWith(cash, 4000) }, []],
    ['another method', PAID, { payment_method_id: card }, []],
    ['another client of a paid sale', PAID, { client_id }, []],
    ['fewer goods', PAID, { saleItems: linesOf(2), payments: paidWith(cash, 2000) }, [TAKE]],
    ['another terminal', PAID, { terminal_id: bar }, [TAKE]],
    ['a balance on credit', PAID, { ...LENT, saleItems: linesOf(5), payments: paidWith(cash, 3000) }, [LEND]],
    ['less money received', PAID, { ...LENT, payments: paidWith(cash, 1) }, 'administrator'],
    [
      'less money received for fewer goods',
      PAID,
      { ...LENT, saleItems: linesOf(2), payments: paidWith(cash, 1) },
      'administrator',
    ],
    ['another date', PAID, { sale_date: '2026-01-10' }, 'administrator'],
    ['a cancellation', PAID, { status: 'CANCELLED' }, 'administrator'],
    ['a debt that is paid', LENT, PAID, []],
    ['a debt that is paid in part', LENT, { ...LENT, payments: paidWith(cash, 500) }, []],
    ['a higher debt', LENT, { saleItems: linesOf(4) }, [LEND]],
    ['the debt of another client', LENT, { client_id: other.client_id }, 'administrator'],
    ['a debt without its client', LENT, { client_id: null }, 'administrator'],
    ['a client for a debt without one', { ...LENT, client_id: null }, { client_id }, [LEND]],
  ])('%s', async (_, sold, change, rights) => {
    const { sale_id } = (await shop.sell(product_id, 3, sold)).body.data.sale;
    const path = `/api/pos-sales/${sale_id}`;
    const stored = (await owner.get(path)).body.data;
    const needed = rights === 'administrator' ? [] : rights;
    // The word administrator has a length too, so these cases also go through the refusal.
    if (rights.length > 0) {
      // The cashier first gets just the rights that do not suffice: those not needed, or both
      // where an administrator is required.
      await grant(
        rights === 'administrator' ? [TAKE, LEND] : [TAKE, LEND].filter(each => !rights.includes(each)),
      );
      expect((await cashier.put(path, change)).status).toBe(403);
      expect((await owner.get(path)).body.data).toEqual(stored);
    }
    // Now the needed rights alone must be enough, without the other one.
    await grant(needed);
    const allowed = rights === 'administrator' ? owner : cashier;
    expect(await allowed.put(path, change)).toMatchObject({ status: 200 });
  });

  test('the activity log shows the old and the new values', async () => {
    const { sale_id, invoice_number } = (await shop.sell(product_id, 3, PAID)).body.data.sale;
    await owner.put(`/api/pos-sales/${sale_id}`, {
      ...{ ...LENT, client_id: other.client_id, terminal_id: bar, sale_date: '2026-01-10' },
      ...{ saleItems: linesOf(2), payments: paidWith(card, 500) },
    });
    await owner.put(`/api/pos-sales/${sale_id}`, { notes: 'x' });
    await owner.put(`/api/pos-sales/${(await shop.sell(product_id, 1, LENT)).body.data.sale.sale_id}`, {
      client_id: other.client_id,
    });
    // The shop's log also has entries from the cases above. Reading the newest three first gives
    // the credit sale's new client, then the notes, then the large change.
    const rows = await Log.findAll({
      where: { company_id, action: 'update' },
      order: { log_id: 'desc' },
      limit: 3,
    });
    // A change of notes alone is logged with the invoice number only. The debt of 1500 is 2 × 1000
    // less 500 received, and a date without a time is shown as midnight.
    expect(rows.map(row => JSON.parse(row.description ?? ''))).toEqual([
      {
        invoice_number: expect.any(String),
        old_client: `Doña Rosa #${client_id}`,
        new_client: `Don Pedro #${other.client_id}`,
      },
      { invoice_number },
      {
        invoice_number,
        ...{ old_status: 'COMPLETED', new_status: 'PENDING' },
        ...{ old_goods: '3 Arroz (1000)', new_goods: '2 Arroz (1000)' },
        ...{ old_total: 3000, new_total: 2000 },
        ...{ old_place: 'Counter, Caja 1', new_place: 'Counter, Bar' },
        ...{ old_debt: 0, new_debt: 1500 },
        ...{ old_client: null, new_client: `Don Pedro #${other.client_id}` },
        ...{ old_payment: 'Efectivo', new_payment: 'Tarjeta' },
        ...{ old_date: expect.any(String), new_date: '2026-01-10 00:00:00' },
      },
    ]);
  });
});
