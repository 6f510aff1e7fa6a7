import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { anOwner, type Reply } from '../support/server.ts';

/** Money and stock must agree in every report at the end of the day. */
test('one whole day of a shop: goods arrive, sell, come back and are paid, and everything adds up', async () => {
  const owner = await anOwner({ company_name: 'Tienda La Esquina' });
  const post = async (path: string, body?: object) => requireSuccess(await owner.post(path, body));
  const get = async (path: string) => requireSuccess(await owner.get(path));

  // Set-up: location, payment methods, products and an open session.
  const { location_id } = await post('/api/locations', { name: 'Mostrador' });
  const cash = (await post('/api/payment-methods', { name: 'Efectivo', type: 'CASH' })).payment_method_id;
  const card = (await post('/api/payment-methods', { name: 'Tarjeta', type: 'CARD' })).payment_method_id;
  const rosa = (await post('/api/clients', { name: 'Doña Rosa' })).client_id;
  const rice = await post('/api/products', { name: 'Arroz', cost_price: 2000, selling_price: 3000 });
  const cheese = await post('/api/products', { name: 'Queso', cost_price: 10_000, selling_price: 16_000 });
  const sack = await post('/api/product-presentations', {
    product_id: rice.product_id,
    name: 'Arroba',
    equivalence_units: 12.5,
    sale_price: 36_000,
  });
  const arrives = (product_id: number, quantity: number, more: object) =>
    post('/api/stockMovements', { product_id, location_id, quantity, movement_type: 'IN', ...more });
  await arrives(rice.product_id, 100, { reference_type: 'OPENING_STOCK' });
  await arrives(cheese.product_id, 5, {
    reference_type: 'ORDER_PURCHASE',
    lot_number: 'L-7',
    expiration_date: '2030-01-31',
  });
  const { terminal_id } = await post('/api/pos-cash/terminals', {
    location_id,
    terminal_name: 'Caja 1',
    registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }],
  });
  const cycle = await post('/api/pos-cash/operational-cycles/open', {
    terminal_id,
    opening_base_amount: 50_000,
  });
  const { session } = await post('/api/pos-cash/sessions/open', {
    terminal_id,
    methods: [{ payment_method_id: cash, opening_amount: 50_000 }],
  });

  // Sales: in cash, by card and cash, a whole sack, on credit, and one that is cancelled.
  const sell = (saleItems: object[], more: object) =>
    post('/api/pos-cash/sales', { location_id, terminal_id, saleItems, ...more });
  const line = (product: { product_id: number; selling_price: number }, quantity: number) => ({
    product_id: product.product_id,
    quantity,
    unit_price: product.selling_price,
  });
  const paid = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
  await sell([line(rice, 2), line(cheese, 0.3)], { payments: [paid(cash, 10_800)], payment_method_id: cash });
  await sell([line(cheese, 1)], {
    payments: [paid(card, 10_000), paid(cash, 6000)],
    payment_method_id: card,
  });
  await sell([{ ...line(rice, 2), presentation_id: sack.presentation_id, unit_price: 36_000 }], {
    payment_method_id: cash,
    total_amount: 72_000,
  });
  const credit = await sell([line(rice, 10)], { client_id: rosa, payment_status: 'PENDING' });
  const returned = await sell([line(cheese, 2)], { payment_method_id: cash, total_amount: 32_000 });
  await post(`/api/pos-sales/${returned.sale.sale_id}/cancel`);
  const settle = (amount: number) =>
    post(`/api/pos-cash/sales/${credit.sale.sale_id}/settle`, {
      payments: [{ ...paid(cash, amount), notes: 'Abono cuenta Doña Rosa' }],
    });
  expect(await settle(10_000)).toMatchObject({ outstanding_amount: 20_000, settled: false });
  expect(await settle(20_000)).toMatchObject({ outstanding_amount: 0, settled: true });

  // Stock: equals the incoming minus the outgoing movements.
  const onHand = async (product: { product_id: number }) =>
    (await get(`/api/stockMovements/inventory/${product.product_id}/${location_id}`)).quantity;
  expect([await onHand(rice), await onHand(cheese)]).toEqual([100 - 2 - 25 - 10, 3.7]);
  const [moved] = await db.select<{ rice: number; cheese: number }>(
    `SELECT ROUND(SUM(CASE WHEN product_id = :rice THEN quantity * sign ELSE 0 END), 6) AS rice,
       ROUND(SUM(CASE WHEN product_id = :cheese THEN quantity * sign ELSE 0 END), 6) AS cheese
     FROM (SELECT product_id, quantity, CASE movement_type WHEN 'IN' THEN 1 ELSE -1 END AS sign
       FROM stock_movements) AS movements`,
    { rice: rice.product_id, cheese: cheese.product_id },
  );
  expect({ ...moved }).toEqual({ rice: 63, cheese: 3.7 });

  // Session: the counted amounts agree with the payments received.
  const inDrawer = 50_000 + 10_800 + 6000 + 72_000 + 32_000 + 30_000;
  const closed = await post(`/api/pos-cash/sessions/${session.session_id}/close`, {
    methods: [
      { payment_method_id: cash, real_amount: 118_800 },
      { payment_method_id: card, real_amount: 10_000 },
    ],
  });
  const byName = Object.fromEntries(
    closed.methods.map((method: { payment_method_name: string }) => [method.payment_method_name, method]),
  );
  expect(byName.Efectivo).toMatchObject({
    expected_amount: inDrawer,
    sold_amount: 118_800,
    difference_amount: 0,
  });
  expect(byName.Tarjeta).toMatchObject({
    expected_amount: 10_000,
    sold_amount: 10_000,
    difference_amount: 0,
  });

  // Funds: hold cost and profit of every paid sale, and nothing of the cancelled one.
  const sold = 10_800 + 16_000 + 72_000 + 30_000;
  const cost = 2 * 2000 + 0.3 * 10_000 + 10_000 + 25 * 2000 + 10 * 2000;
  const funds = await get(`/api/pos-cash/fund-balances?operational_cycle_id=${cycle.cycle_id}`);
  const balanceOf = (code: string) => funds.find((fund: { code: string }) => fund.code === code).balance;
  expect({ inventory: balanceOf('inventory'), profit: balanceOf('profit') }).toEqual({
    inventory: cost,
    profit: sold - cost,
  });

  // List of sales: has the same totals.
  const sales: { status: string; total_amount: number; payments: { amount: number }[] }[] =
    await get('/api/pos-sales?limit=100');
  const kept = sales.filter(sale => sale.status === 'COMPLETED');
  expect(kept).toHaveLength(4);
  expect(kept.reduce((sum, sale) => sum + sale.total_amount, 0)).toBe(sold);
  expect(kept.flatMap(sale => sale.payments).reduce((sum, { amount }) => sum + amount, 0)).toBe(sold);
});

/** Returns the data of a successful response and throws if the request was refused. */
function requireSuccess({ status, body }: Reply) {
  if (status >= 300) throw new Error(`${status} ${body.message}`);
  return body.data;
}
