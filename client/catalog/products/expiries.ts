import { useQuery } from '@tanstack/react-query';
import { request } from '../shell/api.ts';

/** Goods that arrived together and expire together. */
export interface Lot {
  product_id: number;
  status: 'expired' | 'critical' | 'warning' | 'ok';
  days_until_expiration: number;
  expiration_date: string;
  lot_number: string | null;
}

/** The lot of each product that expires first. Who may not see stock sees none. */
export function useExpiries(): Map<number, Lot> {
  const { data } = useQuery({
    queryKey: ['/stockMovements', 'expiring'],
    queryFn: async () => {
      const path = '/stockMovements/expiring?days=30&includeExpired=true&limit=1000';
      const lots = (await request<Lot[]>(path)).data;
      return new Map(lots.toReversed().map(lot => [lot.product_id, lot]));
    },
    staleTime: 120_000,
  });
  return data ?? new Map();
}
