import { roundQuantity, toCents } from '../../../shared/amounts.ts';
import type { SaleLine } from './saleLines.ts';

type Goods = Pick<
  SaleLine,
  'product_id' | 'quantity' | 'unit_price' | 'discount' | 'presentation_equivalence_units'
>;

/** What a sale is worth, and for which goods. */
export interface Worth {
  total_amount: number;
  saleItems: readonly Goods[];
}

/**
 * Whether a change takes something back: goods, a part of their price, or of what is charged beside them. The goods may
 * stand on other lines than before, as long as no fewer of them are sold at the same price or a higher one.
 */
export function isLowered(before: Worth, after: Worth): boolean {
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
