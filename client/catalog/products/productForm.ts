import { changesOf, valuesIn } from '../../shell/records/recordValues.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import type { Product } from '../records.ts';

export const NEW_PRODUCT = {
  item_type: 'product' as 'product' | 'service',
  name: '',
  sku: '',
  category_id: '',
  inventory_unit_id: '',
  description: '',
  cost_price: '',
  selling_price: '',
};

/** What the form of a product holds, as it is typed and chosen. */
export type ProductValues = typeof NEW_PRODUCT;

const priceOf = (value: number | null) => (value === null ? '' : writeAmount(value));

export const valuesOf = (product: Product): ProductValues => ({
  ...valuesIn(product, NEW_PRODUCT),
  item_type: product.item_type === 'service' ? 'service' : 'product',
  category_id: String(product.category_id ?? ''),
  inventory_unit_id: String(product.inventory_unit_id ?? ''),
  cost_price: priceOf(product.cost_price),
  selling_price: priceOf(product.selling_price),
});

/** A file that was picked, or an empty text where the stored picture goes. */
export type PictureChange = File | '' | undefined;

/** What the server stores of a new product, or of one that was different before. */
export function productOf(
  values: ProductValues,
  picture: PictureChange,
  before: ProductValues | undefined,
): object {
  const product = changesOf(fieldsOf(values), before && fieldsOf(before));
  return picture === undefined ? product : withPicture(product, picture);
}

/** A field that was emptied loses its value. */
const fieldsOf = (values: ProductValues) => ({
  name: values.name.trim(),
  item_type: values.item_type,
  sku: values.sku.trim() || null,
  category_id: Number(values.category_id) || null,
  inventory_unit_id: Number(values.inventory_unit_id) || null,
  description: values.description.trim() || null,
  cost_price: readAmount(values.cost_price) ?? null,
  selling_price: readAmount(values.selling_price) ?? null,
});

/** With a picture, everything travels as a form, in which an empty text stands for no value. */
function withPicture(product: object, picture: File | '') {
  const form = new FormData();
  form.append('image', picture);
  for (const [name, value] of Object.entries(product)) form.append(name, String(value ?? ''));
  return form;
}
