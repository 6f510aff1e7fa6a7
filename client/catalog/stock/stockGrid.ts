import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { subtractStock } from '../../../shared/packages.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries, type QueryState } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import { foldText } from '../../shell/values/foldText.ts';
import type { Location, Product } from '../catalogTypes.ts';
import { type SearchableProduct, withSearchText } from '../productCodes.ts';
import { STOCK_PATH } from './availableStock.ts';

interface StockIds {
  product_id: number;
  location_id: number;
}

interface StoredQuantities {
  quantity: number;
  /** May exceed `quantity`, because goods can be reserved before they arrive. */
  reserved_quantity: number;
}

/** A product at a location, even if it was never in stock there. */
export interface StockRow extends StockIds, Partial<StoredQuantities> {
  /** Made by `stockKeyOf`. */
  key: string;
  product: SearchableProduct<Product>;
  /** `searchText` is the name, normalized by `foldText`. */
  location: Location & { searchText: string };
  quantity: number;
  /** `quantity` without the reserved part; negative if more is reserved than in stock. */
  available_quantity: number;
}

export const stockKeyOf = ({ product_id, location_id }: StockIds) => `${product_id}-${location_id}`;

/** Every combination of product and location. Services have no stock. */
export function useStockGrid(): QueryState<StockRow[]> {
  const products = useChoices<Product>('/products');
  const locations = useChoices<Location>('/locations');
  const stock = useQuery({
    queryKey: [STOCK_PATH, 'all'],
    queryFn: async () => {
      const { data } = await request<(StockIds & StoredQuantities)[]>(`${STOCK_PATH}?include_all=true`);
      return new Map(
        data.map(({ quantity, reserved_quantity, ...ids }) => [
          stockKeyOf(ids),
          { quantity, reserved_quantity },
        ]),
      );
    },
  });
  const data = useMemo(
    () => products.data && locations.data && stock.data && gridOf(products.data, locations.data, stock.data),
    [products.data, locations.data, stock.data],
  );
  return { ...combineQueries(products, locations, stock), data };
}

function gridOf(
  products: readonly Product[],
  locations: readonly Location[],
  stock: ReadonlyMap<string, StoredQuantities>,
): StockRow[] {
  // Normalized once: doing it for every row at every key would delay the typing.
  const places = locations.map(location => ({ ...location, searchText: foldText(location.name) }));
  return products
    .filter(({ item_type }) => item_type !== 'service')
    .map(withSearchText)
    .flatMap(product =>
      places.map(location => {
        const ids = { product_id: product.product_id, location_id: location.location_id };
        const key = stockKeyOf(ids);
        const stored = { quantity: 0, ...stock.get(key) };
        const available_quantity = subtractStock(stored.quantity, stored.reserved_quantity ?? 0);
        return { ...ids, ...stored, available_quantity, key, product, location };
      }),
    );
}
