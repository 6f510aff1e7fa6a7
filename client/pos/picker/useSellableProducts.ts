import { useQuery } from '@tanstack/react-query';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { withSearchText } from '../../catalog/productCodes.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { request } from '../../shell/session/api.ts';
import { type SellableProductChanges, type SellableProducts, withChanges } from './sellableProductChanges.ts';

/** The stock is refreshed in this interval, so that adding a product never waits for the server. */
const REFRESH_MS = 30_000;
/** After this time all products are read again, as a safeguard against changes that the server has not recorded. */
const MAX_INCREMENTAL_MS = 3_600_000;

/** Products that can be sold at a location, with their stock there. */
export const useSellableProducts = (locationId: number | null | undefined) =>
  useQuery({
    queryKey: ['/products', 'at', locationId],
    queryFn: () => readSellableProducts(locationId as number),
    select: shelf => shelf.products,
    enabled: typeof locationId === 'number',
    staleTime: REFRESH_MS,
    refetchInterval: REFRESH_MS,
    // `withChanges` already keeps the objects of unchanged products. Comparing thousands of them would be slow.
    structuralSharing: false,
  });

/** Requests only the changes since the last reading, because every terminal reads often: also after each sale. */
async function readSellableProducts(locationId: number): Promise<SellableProducts> {
  const known = queryClient.getQueryData<SellableProducts>(['/products', 'at', locationId]);
  const since = known && Date.now() - known.readAt < MAX_INCREMENTAL_MS ? known.mark : '';
  const changes = `/products/dropdown/changes?location_id=${locationId}&since=${since}`;
  const { data } = await request<SellableProductChanges>(changes);
  if (known && data.changed) return withChanges(known, data);
  const whole = await request<ProductChoice[]>(`/products/dropdown/all?location_id=${locationId}`);
  return { mark: data.mark, readAt: Date.now(), products: whole.data.map(withSearchText) };
}
