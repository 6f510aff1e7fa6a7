import type { Product } from '../catalogTypes.ts';
import type { AvailableStock } from '../stock/availableStock.ts';

/** Value of an available quantity at cost. It is 0 if more is reserved than in stock. */
export const valueAtCost = (cost: number | null | undefined, available: number) =>
  Math.max(available, 0) * (cost ?? 0);

/** Stock value of the given products at cost, with the number of products and units behind it. */
export function sumStockValue(products: readonly Product[], stock: AvailableStock) {
  const costs = new Map(products.map(({ product_id, cost_price }) => [product_id, cost_price]));
  const inStock = stock.filter(row => row.available_quantity > 0 && costs.has(row.product_id));
  const withCost = inStock.filter(({ product_id }) => costs.get(product_id));
  return {
    value: withCost.reduce(
      (sum, row) => sum + valueAtCost(costs.get(row.product_id), row.available_quantity),
      0,
    ),
    products: new Set(withCost.map(({ product_id }) => product_id)).size,
    units: inStock.reduce((sum, row) => sum + row.available_quantity, 0),
  };
}

/** Average margin of the selling prices, in per cent. */
export function averageMarginOf(products: readonly Product[]): number {
  const margins = products.flatMap(({ selling_price, cost_price }) =>
    selling_price ? [(100 * (selling_price - (cost_price ?? 0))) / selling_price] : [],
  );
  return Math.round(margins.reduce((sum, each) => sum + each, 0) / (margins.length || 1));
}
