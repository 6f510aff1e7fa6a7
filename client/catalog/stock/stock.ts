import { useQuery } from '@tanstack/react-query';
import { roundQuantity } from '../../../shared/amounts.ts';
import { useReading } from '../../shell/records/useReading.ts';
import { request } from '../../shell/session/api.ts';

export const STOCK = '/reserved-quantities';
const ALL = [STOCK, 'all'];
const AVAILABLE = [STOCK, 'available'];

interface Reserved {
  product_id: number;
  location_id: number;
  quantity: number;
  /** The part that is set aside; it may be promised before the goods arrive. */
  reserved_quantity: number;
}

/** What lies of a product at a location that has had it. */
export interface Stock extends Reserved {
  /** Less than nothing where more is promised than there is. */
  available_quantity: number;
}

type Places = ReadonlyMap<string, Stock>;

export const placeOf = ({ product_id, location_id }: Pick<Stock, 'product_id' | 'location_id'>) =>
  `${product_id}-${location_id}`;

const stockOf = ({ product_id, location_id, quantity, reserved_quantity }: Reserved): Stock => ({
  ...{ product_id, location_id, quantity, reserved_quantity },
  available_quantity: roundQuantity(quantity - reserved_quantity),
});

/** The whole stock, by its places. */
export const useStockByPlace = () =>
  useQuery({
    queryKey: ALL,
    queryFn: async (): Promise<Places> => {
      const { data } = await request<Reserved[]>(`${STOCK}?include_all=true`);
      return new Map(data.map(row => [placeOf(row), stockOf(row)]));
    },
  });

/** What is left of each product at all locations together. */
export const useAvailableStock = () =>
  useReading<Pick<Stock, 'product_id' | 'available_quantity'>[]>(AVAILABLE, `${STOCK}/available`);
