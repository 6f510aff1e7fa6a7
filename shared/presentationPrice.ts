import { roundPrice } from './amounts.ts';
import { exactSize } from './packages.ts';

/** Price of a product, and the unit to which it applies. */
export interface PricedProduct {
  selling_price: number | null;
  inventory_unit_id: number | null;
}

interface Presentation {
  equivalence_units: number;
  sale_price: number;
  former_unit_id: number | null;
}

/** Price that is proposed for a presentation of this size. Undefined if cents are too coarse for it. */
export const proposePrice = (unitPrice: number, units: number) => roundPrice(unitPrice * exactSize(units));

/**
 * New price of a presentation after a change of its product. Undefined if the presentation keeps its price: because it
 * is not the proposed one, or because the product is counted in another unit since.
 */
export function followingPrice(
  { equivalence_units: units, sale_price, former_unit_id }: Presentation,
  before: PricedProduct,
  { selling_price, inventory_unit_id: unit }: PricedProduct,
): number | undefined {
  const isSameUnit = before.inventory_unit_id === unit && (former_unit_id ?? unit) === unit;
  // Earlier forms stored 0 for an empty price.
  const isProposed = sale_price === proposePrice(before.selling_price ?? 0, units);
  return isSameUnit && isProposed && selling_price !== null ? proposePrice(selling_price, units) : undefined;
}
