import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type RequestError, request } from '../../shell/session/api.ts';
import { asOnShelf, type CartLine, isServiceLine } from '../bill/cart.ts';
import { useShelf } from '../picker/shelf.ts';
import type { Counter } from '../register/register.ts';

/** The lines of an order with what lies on the shelf now: an account may stay open over night, and other tills sell. */
export function useStock(ordered: readonly CartLine[], { locationId, may }: Counter) {
  const shelf = useShelf(locationId);
  const onShelf = useMemo(() => new Map(shelf.data?.map(each => [each.product_id, each])), [shelf.data]);
  const isMissing = ({ product_id }: CartLine) => shelf.data !== undefined && !onShelf.has(product_id);
  const missing = ordered.filter(isMissing).map(line => line.product_id);
  // What has gone from the catalog is not told apart from what is sold out. It matters to whoever may take nothing out.
  const { data: gone = [] } = useQuery({
    queryKey: ['/products', 'gone', missing],
    queryFn: async () => {
      const areThere = await Promise.all(missing.map(isInCatalog));
      return missing.filter((_, index) => !areThere[index]);
    },
    enabled: missing.length > 0 && !may('cart.quantity.decrease'),
  });
  const lines = shelf.data ? ordered.map(line => asOnShelf(line, onShelf.get(line.product_id))) : ordered;
  return {
    lines,
    /** Whether nobody sells it any more. A service always lies on the shelf. */
    isGone: (line: CartLine) => isMissing(line) && (isServiceLine(line) || gone.includes(line.product_id)),
    /** Name and price in the catalog for a migrated line, where one of them differs from the line's. */
    goodsNow(line: CartLine) {
      const now = line.isMigrated && onShelf.get(line.product_id);
      if (!now) return undefined;
      const { name, selling_price, presentations = [] } = now;
      const form = presentations.find(each => each.presentation_id === line.presentation?.presentation_id);
      const price = form?.sale_price ?? selling_price;
      return name === line.product.name && price === line.product.selling_price ? undefined : { name, price };
    },
    /** Until the shelf is known, nobody can say whether there is enough. */
    isVerifying: lines.some(line =>
      line.isMigrated
        ? !shelf.data
        : shelf.isFetching && !isServiceLine(line) && line.available_quantity === undefined,
    ),
  };
}

const isInCatalog = (product_id: number) =>
  request(`/products/${product_id}`).then(
    () => true,
    (error: RequestError) => error.status !== 404,
  );
