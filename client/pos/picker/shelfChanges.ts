import type { readShelfChanges } from '../../../server/services/catalog/shelfChanges.ts';
import type { ProductChoice } from '../../catalog/catalog.ts';
import type { Answer } from '../../shell/records/served.ts';
import { plainText } from '../../shell/values/plainText.ts';

/** A product with the words by which it is found. */
export type ShelfProduct = ProductChoice & { words: string };

/** What a till knows of its shelf, by name, and how far its knowledge goes. */
export interface Shelf {
  mark: string;
  /** When it was read as a whole. */
  readAt: number;
  products: readonly ShelfProduct[];
}

export type ShelfChanges = Answer<typeof readShelfChanges>;

export function withWords(product: ProductChoice): ShelfProduct {
  const { name, sku, presentations = [] } = product;
  return { ...product, words: plainText([name, sku, ...presentations.map(each => each.barcode)].join(' ')) };
}

const { compare } = new Intl.Collator('es', { numeric: true });

/** The shelf after what has happened on it. All other products stay the very same, so that nobody draws them again. */
export function withChanges(shelf: Shelf, { mark, changed = [], products = [] }: ShelfChanges): Shelf {
  if (changed.length === 0) return { ...shelf, mark };
  const there = new Map(products.map(product => [product.product_id, withWords(product)]));
  const touched = new Set(changed);
  const kept = shelf.products.flatMap(product => {
    const { product_id, name } = product;
    if (!touched.has(product_id)) return product;
    const next = there.get(product_id);
    // Under another name it stands elsewhere.
    return next?.name === name && there.delete(product_id) ? next : [];
  });
  for (const product of there.values()) {
    const place = kept.findIndex(({ name }) => compare(name, product.name) > 0);
    kept.splice(place < 0 ? kept.length : place, 0, product);
  }
  return { ...shelf, mark, products: kept };
}
