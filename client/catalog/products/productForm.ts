import { followingPrice } from '../../../shared/presentationPrice.ts';
import { pickFormValues } from '../../shell/records/mergeChanges.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import type { MeasurementUnit, Product } from '../catalogTypes.ts';

export const NEW_PRODUCT = {
  item_type: 'product' as 'product' | 'service',
  name: '',
  sku: '',
  category_id: '',
  inventory_unit_id: '',
  description: '',
  cost_price: '',
  selling_price: '',
  /** Path of the stored image, or the picked file; an empty string for none. */
  image: '' as string | File,
};

/** Values of the form, as typed and selected. */
export type ProductValues = typeof NEW_PRODUCT;

const priceTextOf = (value: number | null) => (value === null ? '' : writeAmount(value));

export const valuesOf = (product: Product): ProductValues => ({
  ...pickFormValues(product, NEW_PRODUCT),
  item_type: product.item_type === 'service' ? 'service' : 'product',
  category_id: String(product.category_id ?? ''),
  inventory_unit_id: String(product.inventory_unit_id ?? ''),
  cost_price: priceTextOf(product.cost_price),
  selling_price: priceTextOf(product.selling_price),
});

/** The prices as the server expects them: an empty field removes the price. */
export const pricesOf = ({ cost_price, selling_price }: ProductValues) => ({
  cost_price: readAmount(cost_price) ?? null,
  selling_price: readAmount(selling_price) ?? null,
});

/** Presentations on sale that keep their price when the form is stored, and those that follow the new one. */
export function findPresentationPrices(
  stored: Product | undefined,
  { selling_price, inventory_unit_id }: Pick<ProductValues, 'selling_price' | 'inventory_unit_id'>,
  units: readonly MeasurementUnit[],
) {
  const after = {
    selling_price: readAmount(selling_price) ?? null,
    inventory_unit_id: Number(inventory_unit_id) || null,
  };
  const offered = stored?.presentations?.filter(({ is_active }) => is_active) ?? [];
  const prices = offered.map(presentation => {
    const { name, sale_price } = presentation;
    const followed = stored && followingPrice(presentation, stored, after, units);
    return { name, sale_price: followed ?? sale_price, isKept: followed === undefined, before: sale_price };
  });
  return {
    kept: prices.filter(({ isKept }) => isKept),
    changed: prices.filter(({ before, sale_price }) => sale_price !== before),
  };
}
