import type { Product } from '../catalog.ts';
import type { AvailableStock } from '../stock/stock.ts';

/** What so much of a product is worth, at cost. What was promised beyond the stock is worth nothing. */
export const atCost = (cost: number | null | undefined, available: number) =>
  Math.max(available, 0) * (cost ?? 0);

/** What lies on the shelves, at cost, as far as it belongs to the products. */
export function worthOf(products: readonly Product[], stock: AvailableStock) {
  const costs = new Map(products.map(({ product_id, cost_price }) => [product_id, cost_price]));
  const there = stock.filter(row => row.available_quantity > 0 && costs.has(row.product_id));
  const paid = there.filter(({ product_id }) => costs.get(product_id));
  return {
    value: paid.reduce((sum, row) => sum + atCost(costs.get(row.product_id), row.available_quantity), 0),
    products: new Set(paid.map(({ product_id }) => product_id)).size,
    units: there.reduce((sum, row) => sum + row.available_quantity, 0),
  };
}

/** What the shop keeps of a price, on average, in per cent. */
export function marginOf(products: readonly Product[]): number {
  const margins = products.flatMap(({ selling_price, cost_price }) =>
    selling_price ? [(100 * (selling_price - (cost_price ?? 0))) / selling_price] : [],
  );
  return Math.round(margins.reduce((sum, each) => sum + each, 0) / (margins.length || 1));
}
