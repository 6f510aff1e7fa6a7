import { useQuery } from '@tanstack/react-query';
import type { Presentation, ProductChoice } from '../../catalog/records.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { request } from '../../shell/session/api.ts';
import { plainText } from '../../shell/values/plainText.ts';

/** How long the counter trusts what it has read: nobody waits for the server at every press. */
const staleTime = 30_000;

/** What can be sold at a place, with what lies there of it. */
export const useShelf = (locationId: number | null | undefined) =>
  useQuery({
    queryKey: ['/products', 'at', locationId],
    queryFn: async () => {
      const path = `/products/dropdown/all?location_id=${locationId}`;
      return (await request<ProductChoice[]>(path)).data.map(product => ({
        ...product,
        words: plainText(`${product.name} ${product.sku ?? ''}`),
      }));
    },
    enabled: typeof locationId === 'number',
    staleTime,
  });

/** The forms in which a product is sold. */
export const readPresentations = (product_id: number) =>
  queryClient.fetchQuery({
    queryKey: ['/product-presentations', 'sold', product_id],
    queryFn: async () => {
      const { data } = await request<Presentation[]>(`/product-presentations/by-product/${product_id}`);
      return data.filter(each => each.is_active);
    },
    staleTime,
  });
