import type { QueryField, QueryFields } from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import type { Product } from '../catalogTypes.ts';

export const isService = ({ item_type }: Product) => item_type === 'service';

/** Label of the unit in which a product is counted: "Litro (L)". */
export const unitLabelOf = ({ inventoryUnit, unit }: Product) =>
  inventoryUnit ? `${inventoryUnit.name} (${inventoryUnit.symbol})` : unit;

const normalizeText = (text: string) => text.trim().toLowerCase();

/** Fields by which products can be filtered. Accents matter, as in the search. */
export function productFilterFields(t: Translate): QueryFields<Product> {
  const field = (
    value: keyof Dictionary['products']['fields'],
    type: QueryField<Product>['type'],
    read: QueryField<Product>['read'],
  ) => ({ value, label: t(`products.fields.${value}`), type, read, fold: normalizeText });
  const photoTexts = [t('products.withImage'), t('products.withoutImage')] as const;
  return [
    field('name', 'text', product => product.name),
    field('sku', 'text', product => product.sku),
    field('category', 'text', product => product.category?.name),
    field('unit', 'text', unitLabelOf),
    field('cost_price', 'money', product => product.cost_price),
    field('selling_price', 'money', product => product.selling_price),
    {
      ...field('hasImage', 'boolean', ({ image }) => photoTexts[image ? 0 : 1]),
      options: photoTexts.map(text => [text, text]),
    },
  ];
}

/** True if the name, SKU or category contains the search text. */
export function isFound({ name, sku, category }: Product, search: string): boolean {
  const searchText = normalizeText(search);
  return [name, sku, category?.name].some(text => normalizeText(text ?? '').includes(searchText));
}
