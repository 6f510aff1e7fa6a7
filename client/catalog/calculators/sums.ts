import { roundMeasured, roundMoney, roundQuantity } from '../../../shared/amounts.ts';
import { convertVolume, type VolumeUnit } from '../../shell/values/volumes.ts';

interface Purchase {
  quantity: number;
  unit: VolumeUnit;
  total: number;
}

/** How much a purchase is in the product's own unit, and what one of these has cost. */
export function costPerUnit({ quantity, unit, total }: Purchase, ownUnit: VolumeUnit) {
  const bought = roundQuantity(convertVolume(quantity, unit, ownUnit));
  return { bought, cost: bought > 0 ? roundMoney(total / bought) : 0 };
}

/** The price that earns a percentage of the cost on top of it, or loses one that is below zero. */
export function suggestPrice(cost: number, percentage: number) {
  const price = Math.max(roundMoney(cost * (1 + percentage / 100)), 0);
  return { price, profit: roundMoney(price - cost) };
}

/** What was measured, as the stock counts it. A unit without decimals of its own says nothing about volumes. */
export const countMeasured = (amount: number, unit: VolumeUnit, ownUnit: VolumeUnit, precision = 0) =>
  roundMeasured(convertVolume(amount, unit, ownUnit), precision || 6);
