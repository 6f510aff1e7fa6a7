/*
 * Sells more goods at once than a shop has, then checks the database for lost or doubled updates.
 * Fifty purchases start together against ten products, and some of the accepted sales are
 * cancelled straight away. The replies are split into accepted and refused ones, and queries then
 * compare stock, register amounts and invoice numbers with what was stored for those sales.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { anOpenShop } from '../support/shop.ts';

const CLIENTS = 50;
const PRODUCTS = 10;
const STOCK = 12.5;

test(`${CLIENTS} simultaneous clients never buy more than the stock of ${PRODUCTS} products`, async () => {
  const goods = Array.from({ length: PRODUCTS }, (_, number) => ({
    name: `P${number}`,
    stock: STOCK,
    price: 999.99,
  }));
  const shop = await anOpenShop({ products: goods });

  // Each client buys two products in a different order; some pay with two methods, and some cancel at once.
  const buy = async (client: number) => {
    // The two products differ for every client, since client and client * 7 + 3 have different
    // parity. Each product is asked for ten times, 25 units against a stock of 12.5; client 4 buys
    // products 4 and 1.
    const [first, second] = [shop.products[client % PRODUCTS], shop.products[(client * 7 + 3) % PRODUCTS]];
    const saleItems = [first, second].map(product_id => ({ product_id, quantity: 2.5, unit_price: 999.99 }));
    // Two lines of 2.5 × 999.99 make 4999.95.
    const total = 4999.95;
    const payments =
      client % 3
        ? [{ payment_method_id: shop.cash, amount: total }]
        : [
            { payment_method_id: shop.card, amount: 1000.01 },
            { payment_method_id: shop.cash, amount: total - 1000.01 },
          ];
    const reply = await shop.sell(0, 0, { saleItems, payments, total_amount: total });
    if (reply.status === 201 && client % 5 === 0) {
      const { sale_id } = reply.body.data.sale;
      expect((await shop.owner.post(`/api/pos-sales/${sale_id}/cancel`)).status).toBe(200);
    }
    return reply;
  };
  const replies = await Promise.all(Array.from({ length: CLIENTS }, (_, client) => buy(client)));

  const refused = replies.filter(reply => reply.status !== 201);
  for (const { status, body } of refused) {
    expect({ status, message: body.message }).toEqual({
      status: 400,
      message: expect.stringContaining('Insufficient stock'),
    });
  }
  // 125 units in stock cover 25 sales of 5 units. Cancelled sales give goods back, so more can
  // succeed.
  expect(replies.length - refused.length).toBeGreaterThanOrEqual((PRODUCTS * STOCK) / 5);

  // No stock is negative, and the stock movements add up to the stored quantities.
  const stock = await db.select<{ quantity: number; moved: number }>(
    `SELECT inventory.quantity, ROUND(SUM(CASE movements.movement_type WHEN 'OUT' THEN movements.quantity
         ELSE -movements.quantity END), 6) AS moved
     FROM inventory LEFT JOIN stock_movements AS movements ON movements.product_id = inventory.product_id
     WHERE inventory.location_id = ? GROUP BY inventory.inventory_id, inventory.quantity`,
    [shop.location_id],
  );
  for (const { quantity, moved } of stock) {
    expect(quantity).toBeGreaterThanOrEqual(0);
    // moved is what left minus what came back, so adding it to the rest gives the opening stock;
    // it is null for a product without movements.
    expect(quantity + (moved ?? 0)).toBeCloseTo(STOCK, 6);
  }

  // The expected amount of each payment method is its opening amount plus all payments, to the cent.
  const registers = await db.select<{ expected: number; received: number }>(
    `SELECT methods.expected_amount AS expected, ROUND(methods.opening_amount + COALESCE((
         SELECT SUM(amount) FROM pos_sale_payments AS payments
         WHERE payments.session_method_id = methods.session_method_id), 0), 2) AS received
     FROM pos_register_session_methods AS methods WHERE session_id = ?`,
    [shop.session_id],
  );
  expect(registers).toHaveLength(2);
  for (const { expected, received } of registers) expect(expected).toBe(received);
  const [sales] = await db.select<{ numbers: number; sales: number }>(
    'SELECT COUNT(DISTINCT invoice_number) AS numbers, COUNT(*) AS sales FROM pos_sales WHERE company_id = ?',
    [shop.company_id],
  );
  // Two sales sharing an invoice number would make the distinct count smaller than the number of
  // accepted replies.
  expect(sales?.numbers).toBe(replies.length - refused.length);
});
