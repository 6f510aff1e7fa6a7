import { storedSize } from '../../../shared/packages.ts';
import { proposePrice } from '../../../shared/presentationPrice.ts';
import { pickFormValues } from '../../shell/records/mergeChanges.ts';
import { readAmount, readQuantity, writeAmount, writeQuantity } from '../../shell/values/amounts.ts';
import type { MeasurementUnit, Presentation, Product } from '../catalogTypes.ts';

const EMPTY = {
  presentation_unit_id: '',
  name: '',
  equivalence_units: '1',
  sale_price: '',
  /** The stored price if it follows that of the product. It then also follows the size, until another one is typed. */
  following_price: '',
  barcode: '',
  is_default: false,
  is_active: true,
  allows_decimal_quantity: null as boolean | null,
  quantity_step: '',
};

/** Values of the form, as typed and selected. */
export type PresentationValues = typeof EMPTY & {
  /** Id of the stored presentation; 0 for the default one of a product that has none stored. */
  key?: number;
};

/** Fields that change together: the unit determines how quantities are entered. */
export const PRESENTATION_FIELD_GROUPS = [
  ['presentation_unit_id', 'allows_decimal_quantity', 'quantity_step'],
];

export interface ProductWithPresentations {
  product: Product;
  presentations: Presentation[];
}

export const valuesOf = ({ product, presentations }: ProductWithPresentations) => ({
  presentations:
    presentations.length > 0 ? presentations.map(toPresentationFormValue) : [defaultPresentation(product)],
});

/** Product with the price and the unit on which the price of its presentations depends. */
export type PricedProduct = Pick<Product, 'selling_price' | 'inventoryUnit'>;

/** Proposed price for a typed number of units, as text; empty if there is none. */
export function priceForUnits(product: PricedProduct | undefined, size: string): string {
  const price = product?.selling_price;
  const units = readQuantity(size);
  if (typeof price !== 'number' || !units) return '';
  const proposed = proposePrice(price, storedSize(units, product?.inventoryUnit));
  return proposed === undefined ? '' : writeAmount(proposed);
}

export const newPresentation = (product: PricedProduct | undefined): PresentationValues => ({
  ...EMPTY,
  sale_price: priceForUnits(product, '1'),
});

/** Default presentation of a product that has none stored: it is sold in the unit in which it is counted. */
function defaultPresentation(product: Product): PresentationValues {
  const { inventoryUnit, unit } = product;
  return {
    ...newPresentation(product),
    key: 0,
    name: inventoryUnit?.name ?? unit ?? '',
    is_default: true,
    ...(inventoryUnit && {
      presentation_unit_id: String(inventoryUnit.unit_id),
      ...quantitySettingsOf(inventoryUnit),
    }),
  };
}

/** The quantity settings that a presentation takes over from its unit. */
export const quantitySettingsOf = (unit: MeasurementUnit) => ({
  allows_decimal_quantity: unit.allows_decimals,
  quantity_step: writeQuantity(unit.quantity_step || 1),
});

/** True if the product is sold by exact measure, and not by the piece. */
export const isBulk = (row: PresentationValues) => row.allows_decimal_quantity === true;

/** Quantity settings that the presentation lacks come from its unit. */
function toPresentationFormValue(stored: Presentation): PresentationValues {
  const { presentationUnit: unit } = stored;
  const step = stored.quantity_step ?? unit?.quantity_step;
  const following_price = stored.has_own_price ? '' : writeAmount(stored.sale_price);
  return {
    ...pickFormValues({ ...stored, following_price }, EMPTY),
    key: stored.presentation_id,
    presentation_unit_id: String(stored.presentation_unit_id ?? ''),
    equivalence_units: writeQuantity(stored.equivalence_units),
    sale_price: writeAmount(stored.sale_price),
    allows_decimal_quantity: stored.allows_decimal_quantity ?? unit?.allows_decimals ?? null,
    quantity_step: step ? writeQuantity(step) : '',
  };
}

/** The presentation as the server expects it in a request. */
export const presentationBodyOf = ({ key, following_price: _, ...values }: PresentationValues) => ({
  ...values,
  presentation_id: key || undefined,
  presentation_unit_id: Number(values.presentation_unit_id) || null,
  equivalence_units: readQuantity(values.equivalence_units),
  sale_price: readAmount(values.sale_price),
  barcode: values.barcode.trim() || null,
  quantity_step: readQuantity(values.quantity_step) ?? null,
});
