/*
 * Checks the calculators for cost, price and volume, and how a product's unit is recognised as a
 * volume. They share one rule: a result that rounding would distort too much is not rounded, but
 * left out or kept exact.
 */
import { expect, test } from 'vitest';
import {
  convertToProductUnit,
  costPerUnit,
  suggestPrice,
} from '../../client/catalog/calculators/calculations.ts';
import type { MeasurementUnit } from '../../client/catalog/catalogTypes.ts';
import { resolveVolumeUnit, type VolumeUnit, volumeUnitOf } from '../../client/shell/values/volumes.ts';

const unitOf = (word: string) => resolveVolumeUnit(word) as VolumeUnit;

// The quantity is first converted to the product's unit: 20 L are 20,000 ml, and 50,000 / 20,000
// is 2.5. A cost of 0.005 has no fair value in cents, so it is undefined; a quantity of 0 costs 0
// instead of dividing by it.
test.each([
  [20, 'L', 50_000, 'ml', { bought: 20_000, cost: 2.5 }],
  [500, 'ml', 2000, 'L', { bought: 0.5, cost: 4000 }],
  [3, 'dl', 1000, 'cl', { bought: 30, cost: 33.33 }],
  [0, 'L', 50_000, 'ml', { bought: 0, cost: 0 }],
  [20, 'L', 100, 'ml', { bought: 20_000, cost: undefined }],
])('%d %s for %d: calculated cost per %s', (quantity, unit, total, ownUnit, result) => {
  expect(costPerUnit({ quantity, unit: unitOf(unit), total }, unitOf(ownUnit))).toEqual(result);
});

// A loss of more than the cost stops at a price of 0. A cost of 0.02 plus 20 percent is 0.024, too
// far from 0.02 to suggest.
test.each([
  [1000, 20, { price: 1200, profit: 200 }],
  [1234, 30, { price: 1604.2, profit: 370.2 }],
  [0.35, 15, { price: 0.4, profit: 0.05 }],
  [1000, -10, { price: 900, profit: -100 }],
  [1000, -150, { price: 0, profit: -1000 }],
  [0.02, 20, { price: undefined, profit: undefined }],
])('for a cost of %d and a profit of %d%%, the calculator returns the price', (cost, percentage, result) => {
  expect(suggestPrice(cost, percentage)).toEqual(result);
});

// 5 ml at two decimals would turn into 0 or 0.01 litres, so 0.005 is kept.
test.each([
  [500, 'ml', 'L', 3, 0.5],
  [1.6, 'L', 'cc', 0, 1600],
  [333, 'ml', 'L', 2, 0.33],
  [5, 'ml', 'L', 2, 0.005],
  [333.25, 'ml', 'L', 0, 0.33325],
])('%d %s in %s with %d decimals is %d', (amount, unit, ownUnit, precision, quantity) => {
  expect(convertToProductUnit(amount, unitOf(unit), unitOf(ownUnit), precision)).toBe(quantity);
});

// Symbol or name is enough, regardless of case, accents or a final point. The typed word counts
// when there is no unit.
test.each([
  [{ family: 'volume', code: 'x', symbol: 'Lts.', name: 'Litro' }, null, 'l'],
  [{ family: 'volume', name: 'Centímetro Cúbico' }, null, 'cc'],
  [{ family: 'volume', symbol: 'bot', name: 'Botella' }, null, undefined],
  [{ family: 'unit', symbol: 'und', name: 'Unidad' }, 'und', undefined],
  [null, ' Litros ', 'l'],
])('%o with the typed unit "%s" has the volume unit %s', (unit, typed, key) => {
  expect(volumeUnitOf(unit as MeasurementUnit | null, typed)?.key).toBe(key);
});
