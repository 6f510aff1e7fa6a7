import { roundQuantity, toCents } from '../../../shared/amounts.ts';
import { unitsInPackages } from '../../../shared/packages.ts';
import type { SaleLine } from './saleLines.ts';

type Goods = Pick<
  SaleLine,
  'product_id' | 'quantity' | 'unit_price' | 'discount' | 'presentation_equivalence_units'
>;

/** Total and lines of a sale, as far as a reduction depends on them. */
export interface SaleValue {
  total_amount: number;
  saleItems: readonly Goods[];
}

/**
 * True if a change removes goods, lowers their price or lowers the other charges. Goods may move to other lines, as
 * long as no fewer of them are sold at the same price or a higher one.
 */
export function isSaleReduced(before: SaleValue, after: SaleValue): boolean {
  // Tolerance of one cent per line, because each line was rounded when it was stored.
  const isLess = (now: number, then: number) => toCents(then) - toCents(now) > before.saleItems.length;
  return (
    isLess(after.total_amount, before.total_amount) ||
    isLess(otherCharges(after), otherCharges(before)) ||
    before.saleItems.some(line => unitsSoldAt(line, after) < unitsSoldAt(line, before))
  );
}

const unitsOf = (line: Goods) => unitsInPackages(line.quantity, line.presentation_equivalence_units || 1);
const priceOf = (line: Goods) => line.quantity * line.unit_price - line.discount;

/** Total minus the price of the goods: the tax less the discount on the sale as a whole. */
const otherCharges = ({ total_amount, saleItems }: SaleValue) =>
  saleItems.reduce((left, line) => left - priceOf(line), total_amount);

/** Number of units of the same product that cost at least as much as those of the line. */
function unitsSoldAt(wanted: Goods, { saleItems }: SaleValue): number {
  // Tolerance for a rounded discount.
  const least = (priceOf(wanted) - 0.01) / unitsOf(wanted);
  const costsAsMuch = (line: Goods) => priceOf(line) / unitsOf(line) >= least;
  const found = saleItems.filter(line => line.product_id === wanted.product_id && costsAsMuch(line));
  return roundQuantity(found.reduce((sum, line) => sum + unitsOf(line), 0));
}
