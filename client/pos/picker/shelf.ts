import { useQuery } from '@tanstack/react-query';
import type { ProductChoice } from '../../catalog/catalog.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { request } from '../../shell/session/api.ts';
import { type Shelf, type ShelfChanges, withChanges, withWords } from './shelfChanges.ts';

/** How long the counter trusts what it has read: nobody waits for the server at a press. */
const staleTime = 30_000;
/** After so long the whole shelf is read again, whatever has happened to the server's notes. */
const LONGEST = 3_600_000;

/** What can be sold at a place, with what lies there of it. */
export const useShelf = (locationId: number | null | undefined) =>
  useQuery({
    queryKey: ['/products', 'at', locationId],
    queryFn: () => readShelf(locationId as number),
    select: shelf => shelf.products,
    enabled: typeof locationId === 'number',
    staleTime,
    refetchInterval: staleTime,
    // Products that have not changed stay the same objects; nobody needs to compare thousands of them.
    structuralSharing: false,
  });

/** A till reads its shelf after each sale and every half a minute, so it asks only for what has changed. */
async function readShelf(locationId: number): Promise<Shelf> {
  const known = queryClient.getQueryData<Shelf>(['/products', 'at', locationId]);
  const since = known && Date.now() - known.readAt < LONGEST ? known.mark : '';
  const changes = `/products/dropdown/changes?location_id=${locationId}&since=${since}`;
  const { data } = await request<ShelfChanges>(changes);
  if (known && data.changed) return withChanges(known, data);
  const whole = await request<ProductChoice[]>(`/products/dropdown/all?location_id=${locationId}`);
  return { mark: data.mark, readAt: Date.now(), products: whole.data.map(withWords) };
}
