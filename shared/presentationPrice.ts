import { roundPrice } from './amounts.ts';
import { exactSize } from './packages.ts';

/** Price of a product, and the unit to which it applies. */
export interface PricedProduct {
  selling_price: number | null;
  inventory_unit_id: number | null;
}

interface Presentation {
  equivalence_units: number;
  /** True if a user has set the price, false if it is the proposed one. */
  has_own_price: boolean;
  former_unit_id: number | null;
}

interface Unit {
  unit_id: number;
  family: string;
  allows_decimals: boolean;
}

/** Price that is proposed for a presentation of this size. Undefined if cents are too coarse for it. */
export const proposePrice = (unitPrice: number, units: number) => roundPrice(unitPrice * exactSize(units));

/**
 * True if a price for one of a unit also holds for one of another. Units that count single pieces are of the same size,
 * such as "Unidad" and "Botella". All others may differ.
 */
export function isSameSize(unitId: number | null, otherId: number | null, units: readonly Unit[]): boolean {
  const isPiece = (id: number | null) =>
    units.some(unit => unit.unit_id === id && unit.family === 'count' && !unit.allows_decimals);
  return unitId === otherId || (isPiece(unitId) && isPiece(otherId));
}

/**
 * New price of a presentation after a change of its product. Undefined if the presentation keeps its price: because it
 * has one of its own, or because the product is counted in units of another size since.
 */
export function followingPrice(
  { equivalence_units, has_own_price, former_unit_id }: Presentation,
  before: Pick<PricedProduct, 'inventory_unit_id'>,
  { selling_price, inventory_unit_id }: PricedProduct,
  units: readonly Unit[],
): number | undefined {
  if (has_own_price || selling_price === null) return undefined;
  const isProposed = isSameSize(former_unit_id ?? before.inventory_unit_id, inventory_unit_id, units);
  return isProposed ? proposePrice(selling_price, equivalence_units) : undefined;
}
