import type { readSellableProductChanges } from '../../../server/services/catalog/sellableProductChanges.ts';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { type SearchableProduct, withSearchText } from '../../catalog/productCodes.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';

/** Products that can be sold at a location, sorted by name. `mark` tells the server which changes they include. */
export interface SellableProducts {
  mark: string;
  /** When all products were last read. */
  readAt: number;
  products: readonly SearchableProduct<ProductChoice>[];
}

export type SellableProductChanges = ResponseData<typeof readSellableProductChanges>;

/**
 * Keeps the order of the products on the screen, so that none of them moves while the cashier presses it. Products that
 * can no longer be sold stay with a stock of 0, and new ones come last.
 */
export function keepOrder<Product extends ProductChoice>(
  shown: readonly Product[],
  current: readonly Product[],
): readonly Product[] {
  const others = new Map(current.map(product => [product.product_id, product]));
  const kept = shown.map(product => {
    const now = others.get(product.product_id);
    others.delete(product.product_id);
    return now ?? (isSoldOut(product) ? product : { ...product, available_quantity: 0 });
  });
  return [...kept, ...others.values()];
}

export const isSoldOut = ({ available_quantity }: ProductChoice) => available_quantity === 0;

const { compare } = new Intl.Collator('es', { numeric: true });

/** Applies changes to the products. Unchanged products stay the same objects, so that they do not render again. */
export function withChanges(
  shelf: SellableProducts,
  { mark, changed = [], products = [] }: SellableProductChanges,
): SellableProducts {
  if (changed.length === 0) return { ...shelf, mark };
  const there = new Map(products.map(product => [product.product_id, withSearchText(product)]));
  const touched = new Set(changed);
  const kept = shelf.products.flatMap(product => {
    const { product_id, name } = product;
    if (!touched.has(product_id)) return product;
    const next = there.get(product_id);
    // A renamed product is inserted again, since its position changes.
    return next?.name === name && there.delete(product_id) ? next : [];
  });
  for (const product of there.values()) {
    const place = kept.findIndex(({ name }) => compare(name, product.name) > 0);
    kept.splice(place < 0 ? kept.length : place, 0, product);
  }
  return { ...shelf, mark, products: kept };
}
