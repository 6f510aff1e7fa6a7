import type { Shop } from './shop.ts';

/**
 * Request body of a sale: two of the shop's first product at 1,000, paid in cash. `more` adds members or replaces them.
 */
export const aSale = (shop: Shop, more: object = {}) => ({
  location_id: shop.location_id,
  payments: [{ payment_method_id: shop.cash, amount: 2000 }],
  saleItems: [{ product_id: shop.products[0], quantity: 2, unit_price: 1000 }],
  ...more,
});

/** Creates a sale without a terminal or register. Returns the sale as in the response. */
export async function createSale(shop: Shop, more?: object) {
  const { status, body } = await shop.owner.post('/api/pos-sales', aSale(shop, more));
  if (status !== 201) throw new Error(`The sale was refused: ${body.message}`);
  return body.data;
}

export const createCreditSale = (shop: Shop) => createSale(shop, { payment_status: 'PENDING' });
