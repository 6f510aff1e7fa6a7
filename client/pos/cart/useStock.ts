import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type RequestError, request } from '../../shell/session/api.ts';
import { type CartLine, isServiceLine, withCurrentStock } from '../bill/cart.ts';
import { useSellableProducts } from '../picker/useSellableProducts.ts';
import type { TerminalState } from '../register/useTerminalState.ts';

/** Lines of an order with the current stock. An account may stay open overnight while other terminals sell. */
export function useStock(ordered: readonly CartLine[], { locationId, may }: TerminalState) {
  const shelf = useSellableProducts(locationId);
  const onShelf = useMemo(() => new Map(shelf.data?.map(each => [each.product_id, each])), [shelf.data]);
  const isMissing = ({ product_id }: CartLine) => shelf.data !== undefined && !onShelf.has(product_id);
  const missing = ordered.filter(isMissing).map(line => line.product_id);
  // A missing product is either sold out or deleted. Only users who may not reduce quantities need the difference: they
  // can remove lines of deleted products.
  const { data: gone = [] } = useQuery({
    queryKey: ['/products', 'gone', missing],
    queryFn: async () => {
      const areThere = await Promise.all(missing.map(isInCatalog));
      return missing.filter((_, index) => !areThere[index]);
    },
    enabled: missing.length > 0 && !may('cart.quantity.decrease'),
  });
  const lines = shelf.data
    ? ordered.map(line => withCurrentStock(line, onShelf.get(line.product_id)))
    : ordered;
  return {
    lines,
    /** True if the product was deleted. Services never sell out, so a missing one was deleted. */
    isGone: (line: CartLine) => isMissing(line) && (isServiceLine(line) || gone.includes(line.product_id)),
    /** Name and price in the catalog for a migrated line, where one of them differs from the line's. */
    changedCatalogEntry(line: CartLine) {
      const now = line.isMigrated && onShelf.get(line.product_id);
      if (!now) return undefined;
      const { name, selling_price, presentations = [] } = now;
      const form = presentations.find(each => each.presentation_id === line.presentation?.presentation_id);
      const price = form?.sale_price ?? selling_price;
      return name === line.product.name && price === line.product.selling_price ? undefined : { name, price };
    },
    /** True until the stock is known, and with it whether there is enough. */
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
