import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type RequestError, request } from '../../shell/session/api.ts';
import {
  type CartLine,
  currentPresentationOf,
  isReplaced,
  isServiceLine,
  withCurrentStock,
  withStockLeft,
} from '../bill/cart.ts';
import { useSellableProducts } from '../picker/useSellableProducts.ts';
import type { TerminalState } from '../register/useTerminalState.ts';

/** Lines of an order with the current stock. An account may stay open overnight while other terminals sell. */
export function useStock(ordered: readonly CartLine[], { locationId }: Pick<TerminalState, 'locationId'>) {
  const shelf = useSellableProducts(locationId);
  const onShelf = useMemo(() => new Map(shelf.data?.map(each => [each.product_id, each])), [shelf.data]);
  const isMissing = (line: CartLine) => {
    const product = onShelf.get(line.product_id);
    const isOffered = product && (!offeredPresentationOf(line) || currentPresentationOf(line, product));
    return shelf.data !== undefined && !isOffered;
  };
  // What is missing is either sold out, deactivated or deleted. Only deleted goods block the order, so that every user
  // can remove them.
  const missing = ordered.filter(isMissing);
  const { data: gone = [] } = useQuery({
    queryKey: ['/products', 'gone', missing.map(({ key }) => key)],
    queryFn: async () => {
      const areThere = await Promise.all(missing.map(isInCatalog));
      return missing.flatMap(({ key }, index) => (areThere[index] ? [] : key));
    },
    enabled: missing.length > 0,
  });
  const stocked = shelf.data
    ? ordered.map(line => withCurrentStock(line, onShelf.get(line.product_id)))
    : ordered;
  const lines = stocked.map(line => withStockLeft(line, stocked));
  const currentPriceOf = (line: CartLine) => {
    const product = onShelf.get(line.product_id);
    return line.presentation ? currentPresentationOf(line, product)?.sale_price : product?.selling_price;
  };
  return {
    lines,
    /** True if the product or its presentation was deleted. Services never sell out, so a missing one was deleted. */
    isGone: (line: CartLine) =>
      isReplaced(line, onShelf.get(line.product_id)) ||
      (isMissing(line) && (isServiceLine(line) || gone.includes(line.key))),
    /** Price of the line's product or presentation in the catalog; undefined if it is not offered now. */
    currentPriceOf,
    /** Name and price in the catalog for a migrated line, where one of them differs from the line's. */
    changedCatalogEntry(line: CartLine) {
      const product = line.isMigrated && onShelf.get(line.product_id);
      if (!product) return undefined;
      const { name, selling_price } = product;
      const price = currentPriceOf(line) ?? selling_price;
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

/** Key of the presentation that the catalog has to contain. An item of a saved sale keeps its own. */
const offeredPresentationOf = ({ presentation, sold_item_id }: CartLine) =>
  sold_item_id ? undefined : presentation?.presentation_id;

async function isInCatalog(line: CartLine) {
  const key = offeredPresentationOf(line);
  // A presentation is deleted with its product.
  const path = key ? `/product-presentations/${key}` : `/products/${line.product_id}`;
  return request(path).then(
    () => true,
    (error: RequestError) => error.status !== 404,
  );
}
