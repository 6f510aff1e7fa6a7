import { pickFormValues } from '../../shell/records/mergeChanges.ts';
import { readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import type { MeasurementUnitRecord } from '../catalogTypes.ts';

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

/** Fields that change together: precision and step depend on whether decimals are allowed. */
export const UNIT_FIELD_GROUPS = [['allows_decimals', 'precision', 'quantity_step']];

/** Values of the form, as typed and selected. */
type UnitValues = typeof NEW_UNIT;

/** Fields that say which quantities of the unit are possible. */
export type QuantityValues = Pick<UnitValues, 'allows_decimals' | 'precision' | 'quantity_step'>;

export const valuesOf = (unit: MeasurementUnitRecord): UnitValues => ({
  ...pickFormValues(unit, NEW_UNIT),
  precision: String(unit.precision),
  quantity_step: writeQuantity(unit.quantity_step),
});

const WHOLE_QUANTITIES = { precision: 0, quantity_step: 1 };
const DECIMAL_QUANTITIES = { precision: 3, quantity_step: 0.001 };

/** The fields after decimals were allowed or forbidden. A step other than 1 stays when they are allowed. */
export function withDecimals(values: UnitValues, areAllowed: boolean): QuantityValues {
  const isWholeStep = readQuantity(values.quantity_step) === WHOLE_QUANTITIES.quantity_step;
  const precision = Number(values.precision) || DECIMAL_QUANTITIES.precision;
  return areAllowed
    ? {
        allows_decimals: true,
        precision: String(precision),
        quantity_step: isWholeStep ? writeQuantity(DECIMAL_QUANTITIES.quantity_step) : values.quantity_step,
      }
    : {
        allows_decimals: false,
        precision: String(WHOLE_QUANTITIES.precision),
        quantity_step: String(WHOLE_QUANTITIES.quantity_step),
      };
}

/** The values as the server expects them. Without a code it derives one from the symbol, or keeps the stored one. */
export function unitBodyOf(values: UnitValues) {
  const defaults = values.allows_decimals ? DECIMAL_QUANTITIES : WHOLE_QUANTITIES;
  return {
    code: values.code.trim() || undefined,
    precision: values.allows_decimals ? Number(values.precision) || defaults.precision : defaults.precision,
    quantity_step: readQuantity(values.quantity_step) || defaults.quantity_step,
  };
}
