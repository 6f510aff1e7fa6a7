import { useQuery } from '@tanstack/react-query';
import type { Product } from '../../shell/records/records.ts';
import { request } from '../../shell/session/api.ts';
import { plainText } from '../../shell/values/plainText.ts';

/** What can be sold at a place, with what lies there of it. */
export const useShelf = (locationId: number | undefined) =>
  useQuery({
    queryKey: ['/products', 'at', locationId],
    queryFn: async () => {
      const path = `/products/dropdown/all?location_id=${locationId}`;
      return (await request<Product[]>(path)).data.map(product => ({
        ...product,
        words: plainText(`${product.name} ${product.sku ?? ''}`),
      }));
    },
    enabled: locationId !== undefined,
    staleTime: 30_000,
  });
