import { expect, test } from 'vitest';
import { roundMoney, roundQuantity, splitAmount } from '../../shared/amounts.ts';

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

test('a quantity keeps six places', () => {
  expect(roundQuantity(1 / 3)).toBe(0.333333);
  expect(roundQuantity(1.0000005)).toBe(1.000001);
});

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
  expect(splitAmount(100, [2, 1], Math.round)).toEqual([66.67, 33.33]);
  // No share becomes negative.
  expect(splitAmount(0.03, [1, 1, 1, 1, 1], Math.round)).toEqual([0.01, 0.01, 0.01, 0, 0]);
});
