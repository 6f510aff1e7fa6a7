import { valuesIn } from '../../shell/records/recordValues.ts';
import { readAmount, readQuantity, writeAmount, writeQuantity } from '../../shell/values/amounts.ts';
import type { MeasurementUnit, Presentation, Product } from '../catalog.ts';

const EMPTY = {
  presentation_unit_id: '',
  name: '',
  equivalence_units: '1',
  sale_price: '',
  /** Somebody has typed the price; until then it follows the size. */
  hasOwnPrice: false,
  barcode: '',
  is_default: false,
  is_active: true,
  allows_decimal_quantity: null as boolean | null,
  quantity_step: '',
};

/** What the form of a presentation holds, as it is typed and chosen. */
export type PresentationValues = typeof EMPTY & {
  /** That of the stored one; 0 for the way in which a product is sold until somebody stores one. */
  key?: number;
};

/** How fine the quantities are comes from the unit. */
export const PRESENTATION_GROUPS = [['presentation_unit_id', 'allows_decimal_quantity', 'quantity_step']];

/** What a product is, and in which ways it is sold. */
export interface SoldProduct {
  product: Product;
  presentations: Presentation[];
}

export const valuesOf = ({ product, presentations }: SoldProduct) => ({
  presentations:
    presentations.length > 0 ? presentations.map(toPresentationFormValue) : [firstPresentation(product)],
});

/** Of one unit of a product. */
export type Price = Product['selling_price'] | undefined;

/** What so many units of the product cost. Nothing is written where nobody knows. */
export function priceOfSize(price: Price, size: string): string {
  const units = readQuantity(size);
  return typeof price !== 'number' || units === undefined ? '' : writeAmount(price * units);
}

export const newPresentation = (price: Price): PresentationValues => ({
  ...EMPTY,
  sale_price: priceOfSize(price, '1'),
});

/** A product is first of all sold as it is counted. */
function firstPresentation(product: Product): PresentationValues {
  const { inventoryUnit, unit } = product;
  return {
    ...newPresentation(product.selling_price),
    key: 0,
    name: inventoryUnit?.name ?? unit ?? '',
    is_default: true,
    ...(inventoryUnit && {
      presentation_unit_id: String(inventoryUnit.unit_id),
      ...quantitiesOf(inventoryUnit),
    }),
  };
}

/** A unit knows whether its quantities have decimals, and how fine they are. */
export const quantitiesOf = (unit: MeasurementUnit) => ({
  allows_decimal_quantity: unit.allows_decimals,
  quantity_step: writeQuantity(unit.quantity_step || 1),
});

/** Sold by exact measure, and not by the piece. */
export const isBulk = (row: PresentationValues) => row.allows_decimal_quantity === true;

/** Where a presentation says nothing of its quantities, its unit does. */
function toPresentationFormValue(stored: Presentation): PresentationValues {
  const { presentationUnit: unit } = stored;
  const step = stored.quantity_step ?? unit?.quantity_step;
  return {
    ...valuesIn(stored, EMPTY),
    key: stored.presentation_id,
    presentation_unit_id: String(stored.presentation_unit_id ?? ''),
    equivalence_units: writeQuantity(stored.equivalence_units),
    sale_price: writeAmount(stored.sale_price),
    hasOwnPrice: true,
    allows_decimal_quantity: stored.allows_decimal_quantity ?? unit?.allows_decimals ?? null,
    quantity_step: step ? writeQuantity(step) : '',
  };
}

/** What the server stores. */
export const presentationOf = ({ hasOwnPrice: _, key, ...values }: PresentationValues) => ({
  ...values,
  presentation_id: key || undefined,
  presentation_unit_id: Number(values.presentation_unit_id) || null,
  equivalence_units: readQuantity(values.equivalence_units),
  sale_price: readAmount(values.sale_price),
  barcode: values.barcode.trim() || null,
  quantity_step: readQuantity(values.quantity_step) ?? null,
});
