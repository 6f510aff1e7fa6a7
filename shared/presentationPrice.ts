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
  /** True if the price was not the proposed one when it was set. */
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

/** True if the presentation has the proposed price. Earlier forms stored 0 if the product had none. */
export const isProposedPrice = (
  { equivalence_units, sale_price }: Pick<Presentation, 'equivalence_units' | 'sale_price'>,
  unitPrice: number | null,
) => sale_price === proposePrice(unitPrice ?? 0, equivalence_units);

/**
 * True if the price does not follow that of the product. One unit at the price of its product always follows it, also
 * if they became equal by a change of the product.
 */
export const keepsOwnPrice = (
  { has_own_price, equivalence_units, sale_price }: Presentation,
  { selling_price }: PricedProduct,
) => has_own_price && !(equivalence_units === 1 && sale_price === selling_price);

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
  presentation: Presentation,
  before: PricedProduct,
  { selling_price, inventory_unit_id }: PricedProduct,
  units: readonly Unit[],
): number | undefined {
  if (keepsOwnPrice(presentation, before) || selling_price === null) return undefined;
  const unitId = presentation.former_unit_id ?? before.inventory_unit_id;
  return isSameSize(unitId, inventory_unit_id, units)
    ? proposePrice(selling_price, presentation.equivalence_units)
    : undefined;
}
