import { roundQuantity, roundTo } from './amounts.ts';

/**
 * Exact size of a package in stock units. Sizes are stored with six decimals: a bottle is 0.166667 of a six-pack. That
 * stands for a sixth, so that six bottles are one pack, and not 1.000002.
 */
export function exactSize(size: number): number {
  const packagesPerUnit = Math.round(1 / size);
  // A size with up to four decimals is exact: 0.0012 is not a part of 833.
  const isPart = roundTo(size, 4) !== size && roundQuantity(1 / packagesPerUnit) === size;
  return isPart ? 1 / packagesPerUnit : size;
}

/** Families of units that are measured. Goods in any other unit are counted. */
const MEASURED = ['weight', 'volume', 'length', 'surface'];

/**
 * Size of a package to the six decimals that are stored. Of counted goods, 0.17 or 0.1667 stands for a sixth, of which
 * six make a whole; 0.33 litres are not a third. A size that could be one of two parts, such as 0.08, stays as typed.
 */
export function storedSize(size: number, unit: { family: string } | null | undefined): number {
  const decimals = [2, 3, 4, 5].find(places => roundTo(size, places) === size);
  if (!decimals || MEASURED.includes(unit?.family ?? '')) return size;
  const nearest = Math.round(1 / size);
  const [part, other] = [nearest, nearest - 1, nearest + 1].filter(
    each =>
      roundTo(1 / each, decimals) === size &&
      // With two decimals, only thirds and sixths: 0.14 of a sack can also be 7 of its 50 kilos.
      (decimals > 2 || 6 % each === 0),
  );
  return part && !other ? roundQuantity(1 / part) : size;
}

/** Stock units in a number of packages. */
export const unitsInPackages = (packages: number, size: number) => roundQuantity(packages * exactSize(size));

/** True if a quantity can be sold where only multiples of `step` are. */
export function isMultipleOfStep(quantity: number, step: number): boolean {
  const steps = quantity / step;
  return step <= 0 || Math.abs(steps - Math.round(steps)) < 1e-6;
}

/** Stock below this comes from rounding: two hundred sales of a bottle can differ from their packs by as much. */
export const MIN_STOCK = 0.0001;

/** Limit for rounding errors after moving a quantity. A gram of a ton is below `MIN_STOCK`, but no error. */
export const roundingTolerance = (moved: number) => Math.min(MIN_STOCK, Math.abs(moved) / 2);

/** Subtracts a quantity from the stock. A rest or a shortage that comes from rounding is 0. */
export function subtractStock(stock: number, taken: number): number {
  const left = roundQuantity(stock - taken);
  return Math.abs(left) < roundingTolerance(taken) ? 0 : left;
}
