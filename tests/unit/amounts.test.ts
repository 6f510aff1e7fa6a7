/*
 * Checks the arithmetic of money, quantities and package sizes at values where binary fractions or
 * rounded decimals would give a wrong last digit. The first tests round single numbers, the next
 * ones treat a typed or stored decimal as the fraction it came from, and the last ones divide an
 * amount into shares of whole cents.
 */
import { expect, test } from 'vitest';
import { roundMoney, roundPrice, roundQuantity, splitAmount } from '../../shared/amounts.ts';
import { storedSize, unitsInPackages } from '../../shared/packages.ts';

// 1.005 is stored as slightly less than it reads, so a plain `Math.round(1.005 * 100) / 100` gives
// 1. Negative halves go up, -2.675 to -2.67. `toBe` tells 0 from -0, so -0.001 must give a plain
// 0.
test.each([
  [1.005, 1.01],
  [0.1 + 0.2, 0.3],
  [1.255, 1.26],
  [0.615 * 3, 1.85],
  [1_000_000_000.005, 1_000_000_000.01],
  [9_999_999_999_999.99, 9_999_999_999_999.99],
  [1.00499, 1],
  [-2.675, -2.67],
  [-0.001, 0],
  [0.5 * 2.59 - 1.3, 0],
  [1_000_000_000.005 - 1_000_000_000, 0.01],
])('%d is %d in money', (value, rounded) => {
  expect(roundMoney(value)).toBe(rounded);
});

// 1.005 changes by half a percent. 0.125 would become 0.13, four percent more, and 0.0045 would
// become 0, so both give undefined.
test('a price that would change by more than one in a hundred is not rounded to cents', () => {
  expect([1.005, 0.125, 0.0045].map(roundPrice)).toEqual([1.01, undefined, undefined]);
});

test('a quantity keeps six places', () => {
  expect(roundQuantity(1 / 3)).toBe(0.333333);
  expect(roundQuantity(1.0000005)).toBe(1.000001);
});

// 0.166667 stands for a sixth: six of them give 1, not 1.000002. Two thirds get no such treatment,
// so three give 2.000001.
test.each([
  { packages: 1, size: 0.166667, units: 0.166667 },
  { packages: 6, size: 0.166667, units: 1 },
  { packages: 3000, size: 0.033333, units: 100 },
  { packages: 42, size: 0.02381, units: 1 },
  // Sizes that are no part of a unit: 1.2 grams, 1.25 grams and an ounce of a kilo, and two thirds.
  { packages: 1000, size: 0.0012, units: 1.2 },
  { packages: 1000, size: 0.00125, units: 1.25 },
  { packages: 1000, size: 0.02835, units: 28.35 },
  { packages: 3, size: 0.666667, units: 2.000001 },
  { packages: 3, size: 12, units: 36 },
])('$packages packages of $size units hold $units', ({ packages, size, units }) => {
  expect(unitsInPackages(packages, size)).toBe(units);
});

test.each([
  { typed: 0.1667, counted: 0.166667, measured: 0.1667 },
  { typed: 0.17, counted: 0.166667, measured: 0.17 },
  { typed: 0.33, counted: 0.333333, measured: 0.33 },
  { typed: 0.25, counted: 0.25, measured: 0.25 },
  { typed: 0.3, counted: 0.3, measured: 0.3 },
  { typed: 0.14, counted: 0.14, measured: 0.14 },
  // A twelfth or a thirteenth.
  { typed: 0.08, counted: 0.08, measured: 0.08 },
  { typed: 0.0833, counted: 0.083333, measured: 0.0833 },
  { typed: 2.33, counted: 2.33, measured: 2.33 },
])('a package of $typed pieces has $counted of one, and one of $typed litres has $measured', each => {
  const sizes = ['count', 'volume'].map(family => storedSize(each.typed, { family }));
  expect(sizes).toEqual([each.counted, each.measured]);
});

// By default shares are cut down to the cent and the last one takes the rest, even if the weights
// are all 0.
test.each([
  { amount: 100, weights: [1, 1, 1], shares: [33.33, 33.33, 33.34] },
  { amount: 10, weights: [1, 1, 1, 1], shares: [2.5, 2.5, 2.5, 2.5] },
  { amount: 0.02, weights: [1, 1, 1], shares: [0, 0, 0.02] },
  { amount: 0.3, weights: [0.1, 0.2], shares: [0.1, 0.2] },
  { amount: 50, weights: [], shares: [] },
  { amount: 50, weights: [0, 0], shares: [0, 50] },
])('$amount among $weights gives $shares', ({ amount, weights, shares }) => {
  expect(splitAmount(amount, weights)).toEqual(shares);
});

test('shares can be rounded to the nearest cent instead', () => {
  // A share of 0.006 rounds to 0.01, so after three of them nothing is left for the other two.
  expect(splitAmount(100, [2, 1], Math.round)).toEqual([66.67, 33.33]);
  // No share becomes negative.
  expect(splitAmount(0.03, [1, 1, 1, 1, 1], Math.round)).toEqual([0.01, 0.01, 0.01, 0, 0]);
});
