import { roundQuantity, roundTo } from './amounts.ts';

/**
 * Stock units in a number of packages. The size of a package has six decimals: a bottle is 0.166667 of a six-pack. That
 * stands for a sixth, so that six bottles are one pack, and not 1.000002.
 */
export function unitsInPackages(packages: number, size: number): number {
  const packagesPerUnit = Math.round(1 / size);
  // A size with up to four decimals is exact: 0.0012 is not a part of 833.
  const isPart = roundTo(size, 4) !== size && roundQuantity(1 / packagesPerUnit) === size;
  return roundQuantity(isPart ? packages / packagesPerUnit : packages * size);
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
