import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { roundQuantity } from '../../../shared/amounts.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { type Reading, together } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import type { Location, Product } from '../catalog.ts';
import { STOCK } from './stock.ts';

interface Place {
  product_id: number;
  location_id: number;
}

interface Stored {
  quantity: number;
  /** The part that is set aside; it may be promised before the goods arrive. */
  reserved_quantity: number;
}

/** A product at a location, whether it has ever lain there or not. */
export interface StockRow extends Place, Partial<Stored> {
  place: string;
  product: Product;
  location: Location;
  quantity: number;
  /** Less than nothing where more is promised than there is. */
  available_quantity: number;
}

export const placeOf = ({ product_id, location_id }: Place) => `${product_id}-${location_id}`;

/** Every product at every location. Services lie nowhere. */
export function useStockGrid(): Reading<StockRow[]> {
  const products = useChoices<Product>('/products');
  const locations = useChoices<Location>('/locations');
  const stock = useQuery({
    queryKey: [STOCK, 'all'],
    queryFn: async () => {
      const { data } = await request<(Place & Stored)[]>(`${STOCK}?include_all=true`);
      return new Map(
        data.map(({ quantity, reserved_quantity, ...place }) => [
          placeOf(place),
          { quantity, reserved_quantity },
        ]),
      );
    },
  });
  const data = useMemo(
    () => products.data && locations.data && stock.data && gridOf(products.data, locations.data, stock.data),
    [products.data, locations.data, stock.data],
  );
  return { ...together(products, locations, stock), data };
}

const gridOf = (
  products: readonly Product[],
  locations: readonly Location[],
  stock: ReadonlyMap<string, Stored>,
): StockRow[] =>
  products
    .filter(({ item_type }) => item_type !== 'service')
    .flatMap(product =>
      locations.map(location => {
        const keys = { product_id: product.product_id, location_id: location.location_id };
        const place = placeOf(keys);
        const stored = { quantity: 0, ...stock.get(place) };
        const available_quantity = roundQuantity(stored.quantity - (stored.reserved_quantity ?? 0));
        return { ...keys, ...stored, available_quantity, place, product, location };
      }),
    );
