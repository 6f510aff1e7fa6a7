import type { Shop } from './shop.ts';

/** A sale of the shop's first product: two at 1,000, paid in cash. `more` adds to the request or replaces parts. */
export const aSale = (shop: Shop, more: object = {}) => ({
  location_id: shop.location_id,
  payments: [{ payment_method_id: shop.cash, amount: 2000 }],
  saleItems: [{ product_id: shop.products[0], quantity: 2, unit_price: 1000 }],
  ...more,
});

/** Sells without a register, and gives the sale as it is served. */
export async function sold(shop: Shop, more?: object) {
  const { status, body } = await shop.owner.post('/api/pos-sales', aSale(shop, more));
  if (status !== 201) throw new Error(`The sale was refused: ${body.message}`);
  return body.data;
}

export const onCredit = (shop: Shop) => sold(shop, { payment_status: 'PENDING' });
