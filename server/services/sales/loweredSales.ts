import { roundQuantity, toCents } from '../../utils/amounts.ts';
import type { Seller } from './posSaleService.ts';
import type { SaleLine } from './saleLines.ts';
import { isSamePlace, type Place, requireRightAt } from './saleRights.ts';

type Goods = Pick<
  SaleLine,
  'product_id' | 'quantity' | 'unit_price' | 'discount' | 'presentation_equivalence_units'
>;

/** What a sale is worth, and for which goods. */
interface Worth {
  total_amount: number;
  saleItems: readonly Goods[];
}

/**
 * Whoever may take nothing off an account at a terminal takes nothing off a sale that was made there, and carries none
 * to a terminal where she may. Without a next state the sale goes altogether.
 */
export async function requireRightToLower(
  sale: Place & Worth & { status: string },
  next: (Place & Worth) | undefined,
  seller: Seller,
): Promise<void> {
  const isKept = next && isSamePlace(sale, next) && !isLowered(sale, next);
  // A cancelled sale has given back everything.
  if (isKept || sale.status === 'CANCELLED') return;
  await requireRightAt(sale, 'cart.quantity.decrease', seller);
}

/**
 * Whether a change takes something back: goods, a part of their price, or of what is charged beside them. The goods may
 * stand on other lines than before, as long as no fewer of them are sold at the same price or a higher one.
 */
function isLowered(before: Worth, after: Worth): boolean {
  // Each line was rounded when it was stored.
  const isLess = (now: number, then: number) => toCents(then) - toCents(now) > before.saleItems.length;
  return (
    isLess(after.total_amount, before.total_amount) ||
    isLess(besideGoods(after), besideGoods(before)) ||
    before.saleItems.some(line => unitsSoldAt(line, after) < unitsSoldAt(line, before))
  );
}

const unitsOf = (line: Goods) => line.quantity * (line.presentation_equivalence_units || 1);
const priceOf = (line: Goods) => line.quantity * line.unit_price - line.discount;

/** The tax, without what was given on the sale as a whole. */
const besideGoods = ({ total_amount, saleItems }: Worth) =>
  saleItems.reduce((left, line) => left - priceOf(line), total_amount);

/** How many units of a product cost as much as those on the line, or more. */
function unitsSoldAt(wanted: Goods, { saleItems }: Worth): number {
  // What a discount may lose when it is rounded.
  const least = (priceOf(wanted) - 0.01) / unitsOf(wanted);
  const costsAsMuch = (line: Goods) => priceOf(line) / unitsOf(line) >= least;
  const found = saleItems.filter(line => line.product_id === wanted.product_id && costsAsMuch(line));
  return roundQuantity(found.reduce((sum, line) => sum + unitsOf(line), 0));
}
