import { roundMeasured, roundMoney, roundPrice, roundQuantity } from '../../../shared/amounts.ts';
import { convertVolume, type VolumeUnit } from '../../shell/values/volumes.ts';

interface Purchase {
  quantity: number;
  unit: VolumeUnit;
  total: number;
}

/** The purchased quantity in the product's own unit, and the cost of one such unit; undefined if cents are too coarse. */
export function costPerUnit({ quantity, unit, total }: Purchase, ownUnit: VolumeUnit) {
  const bought = roundQuantity(convertVolume(quantity, unit, ownUnit));
  return { bought, cost: bought > 0 ? roundPrice(total / bought) : 0 };
}

/**
 * Selling price and profit for a percentage on top of the cost. A percentage below zero is a loss. Both are undefined
 * if the price cannot be rounded to cents.
 */
export function suggestPrice(cost: number, percentage: number) {
  const price = roundPrice(Math.max(cost * (1 + percentage / 100), 0));
  return { price, profit: price === undefined ? undefined : roundMoney(price - cost) };
}

/**
 * Converts a measured volume into the product's own unit. A precision of 0 is only the default of units, so it does not
 * apply to volumes: they are rounded to six decimals.
 */
export const convertToProductUnit = (amount: number, unit: VolumeUnit, ownUnit: VolumeUnit, precision = 0) =>
  roundMeasured(convertVolume(amount, unit, ownUnit), precision || 6);
