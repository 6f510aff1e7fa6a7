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

/** Stock units in a number of packages. */
export const unitsInPackages = (packages: number, size: number) => roundQuantity(packages * exactSize(size));

/** Stock below this comes from rounding: two hundred sales of a bottle can differ from their packs by as much. */
export const MIN_STOCK = 0.0001;

/** Limit for rounding errors after moving a quantity. A gram of a ton is below `MIN_STOCK`, but no error. */
export const roundingTolerance = (moved: number) => Math.min(MIN_STOCK, Math.abs(moved) / 2);

/** Subtracts a quantity from the stock. A rest or a shortage that comes from rounding is 0. */
export function subtractStock(stock: number, taken: number): number {
  const left = roundQuantity(stock - taken);
  return Math.abs(left) < roundingTolerance(taken) ? 0 : left;
}
