import type { QueryField, QueryFields } from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import { foldText } from '../../shell/values/foldText.ts';
import { searchTextOf } from '../../shell/values/searchTextOf.ts';
import type { Product } from '../catalogTypes.ts';
import { allCodesOf } from '../productCodes.ts';

export const isService = ({ item_type }: Product) => item_type === 'service';

/** Label of the unit in which a product is counted: "Litro (L)". */
export const unitLabelOf = ({ inventoryUnit, unit }: Pick<Product, 'inventoryUnit' | 'unit'>) =>
  inventoryUnit ? `${inventoryUnit.name} (${inventoryUnit.symbol})` : unit;

const normalizeText = (text: string) => text.trim().toLowerCase();

/** Fields by which products can be filtered. Unlike in the search, accents matter. */
export function productFilterFields(t: Translate): QueryFields<Product> {
  const field = (
    value: keyof Dictionary['products']['fields'],
    read: QueryField<Product>['read'],
    type: QueryField<Product>['type'] = 'text',
  ) => ({ value, label: t(`products.fields.${value}`), type, read, fold: normalizeText });
  const photoTexts = [t('products.withImage'), t('products.withoutImage')] as const;
  return [
    field('name', product => product.name),
    field('sku', product => product.sku),
    field('category', product => product.category?.name),
    field('unit', unitLabelOf),
    field('cost_price', product => product.cost_price, 'money'),
    field('selling_price', product => product.selling_price, 'money'),
    {
      ...field('hasImage', ({ image }) => photoTexts[image ? 0 : 1], 'boolean'),
      options: photoTexts.map(text => [text, text]),
    },
  ];
}

const searchedTextsOf = (product: Product) => [product.name, product.category?.name, ...allCodesOf(product)];

/** True if the name, a code or the category contains the search text. */
export const isFound = (product: Product, search: string): boolean =>
  searchTextOf(product, searchedTextsOf).includes(foldText(search));
