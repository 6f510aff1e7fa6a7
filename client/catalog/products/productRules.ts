import type { QueryField, QueryFields } from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import type { Product } from '../catalog.ts';

export const isService = ({ item_type }: Product) => item_type === 'service';

/** What a product is counted in: "Litro (L)". */
export const unitOf = ({ inventoryUnit, unit }: Product) =>
  inventoryUnit ? `${inventoryUnit.name} (${inventoryUnit.symbol})` : unit;

const asWritten = (text: string) => text.trim().toLowerCase();

/** What the catalog can be narrowed by. Accents count, as they do in the search. */
export function productFields(t: Translate): QueryFields<Product> {
  const field = (
    value: keyof Dictionary['products']['fields'],
    type: QueryField<Product>['type'],
    read: QueryField<Product>['read'],
  ) => ({ value, label: t(`products.fields.${value}`), type, read, fold: asWritten });
  return [
    field('name', 'text', product => product.name),
    field('sku', 'text', product => product.sku),
    field('category', 'text', product => product.category?.name),
    field('unit', 'text', unitOf),
    field('cost_price', 'money', product => product.cost_price),
    field('selling_price', 'money', product => product.selling_price),
    field('hasImage', 'boolean', ({ image }) => t(image ? 'products.withImage' : 'products.withoutImage')),
  ];
}

/** Whether a search means the product. */
export function isFound({ name, sku, category }: Product, search: string): boolean {
  const wanted = asWritten(search);
  return [name, sku, category?.name].some(text => asWritten(text ?? '').includes(wanted));
}
