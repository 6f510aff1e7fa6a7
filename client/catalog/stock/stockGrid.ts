import { useMemo } from 'react';
import { useChoices } from '../../shell/records/choices.ts';
import { type Reading, together } from '../../shell/records/lists.ts';
import type { Location, Product } from '../records.ts';
import { placeOf, type Stock, useStockByPlace } from './stock.ts';

/** A product at a location, whether it has ever lain there or not. */
export interface StockRow extends Omit<Stock, 'reserved_quantity'> {
  place: string;
  product: Product;
  location: Location;
  /** None where the product has never been. */
  reserved_quantity?: number;
}

/** Every product at every location. Services lie nowhere. */
export function useStockGrid(): Reading<StockRow[]> {
  const products = useChoices<Product>('/products');
  const locations = useChoices<Location>('/locations');
  const stock = useStockByPlace();
  const data = useMemo(
    () => products.data && locations.data && stock.data && gridOf(products.data, locations.data, stock.data),
    [products.data, locations.data, stock.data],
  );
  return { ...together(products, locations, stock), data };
}

const gridOf = (
  products: readonly Product[],
  locations: readonly Location[],
  stock: ReadonlyMap<string, Stock>,
): StockRow[] =>
  products
    .filter(({ item_type }) => item_type !== 'service')
    .flatMap(product =>
      locations.map(location => {
        const { product_id } = product;
        const { location_id } = location;
        const place = placeOf({ product_id, location_id });
        const nothing = { product_id, location_id, quantity: 0, available_quantity: 0 };
        return { ...nothing, ...stock.get(place), place, product, location };
      }),
    );
