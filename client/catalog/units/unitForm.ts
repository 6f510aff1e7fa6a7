import { valuesIn } from '../../shell/records/recordValues.ts';
import { readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import type { CompanyUnit } from '../catalog.ts';

export const NEW_UNIT = {
  name: '',
  symbol: '',
  code: '',
  family: 'count',
  allows_decimals: false,
  precision: '0',
  quantity_step: '1',
  is_base: false,
  is_active: true,
};

/** How fine the quantities are goes with whether they may have decimals. */
export const UNIT_GROUPS = [['allows_decimals', 'precision', 'quantity_step']];

/** What the form of a unit holds, as it is typed and chosen. */
type UnitValues = typeof NEW_UNIT;

export const valuesOf = (unit: CompanyUnit): UnitValues => ({
  ...valuesIn(unit, NEW_UNIT),
  precision: String(unit.precision),
  quantity_step: writeQuantity(unit.quantity_step),
});

const WHOLE = { precision: 0, quantity_step: 1 };
const FINE = { precision: 3, quantity_step: 0.001 };

/** How fine the quantities are once they may have decimals, or may not any more. */
export function withDecimals(values: UnitValues, areAllowed: boolean) {
  const isCoarse = readQuantity(values.quantity_step) === WHOLE.quantity_step;
  const precision = Number(values.precision) || FINE.precision;
  return areAllowed
    ? {
        precision: String(precision),
        quantity_step: isCoarse ? writeQuantity(FINE.quantity_step) : values.quantity_step,
      }
    : { precision: String(WHOLE.precision), quantity_step: String(WHOLE.quantity_step) };
}

/** Without a code the server makes one of the symbol, or keeps the one that is there. */
export function unitOf(values: UnitValues) {
  const usual = values.allows_decimals ? FINE : WHOLE;
  return {
    code: values.code.trim() || undefined,
    precision: values.allows_decimals ? Number(values.precision) || usual.precision : usual.precision,
    quantity_step: readQuantity(values.quantity_step) || usual.quantity_step,
  };
}
