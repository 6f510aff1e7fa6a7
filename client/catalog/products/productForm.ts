import { valuesIn } from '../../shell/records/recordValues.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import type { Product } from '../catalog.ts';

export const NEW_PRODUCT = {
  item_type: 'product' as 'product' | 'service',
  name: '',
  sku: '',
  category_id: '',
  inventory_unit_id: '',
  description: '',
  cost_price: '',
  selling_price: '',
  /** Where its picture lies, or the one that was picked; none where it shall have none. */
  image: '' as string | File,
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

/** A price that was emptied is none. */
export const pricesOf = ({ cost_price, selling_price }: ProductValues) => ({
  cost_price: readAmount(cost_price) ?? null,
  selling_price: readAmount(selling_price) ?? null,
});
