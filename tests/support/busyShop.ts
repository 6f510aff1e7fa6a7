import { createSale } from './sales.ts';
import { aShop } from './shop.ts';

/** A shop for the analyses: rice and coffee were sold together, coffee is sold out, and candles were never sold. */
export async function aBusyShop() {
  const shop = await aShop({
    products: [
      { name: 'Arroz', stock: 100, price: 1000, cost: 600 },
      { name: 'Café', stock: 4, price: 5000, cost: 3000 },
      { name: 'Velas', stock: 30, price: 800, cost: 500 },
    ],
  });
  const [rice = 0, coffee = 0, candles = 0] = shop.products;
  const saleItems = [
    { product_id: rice, quantity: 3, unit_price: 1000 },
    { product_id: coffee, quantity: 2, unit_price: 5000 },
  ];
  const payments = [{ payment_method_id: shop.cash, amount: 13_000 }];
  for (const _ of [1, 2]) await createSale(shop, { saleItems, payments });
  return { ...shop, rice, coffee, candles };
}

export type BusyShop = Awaited<ReturnType<typeof aBusyShop>>;
