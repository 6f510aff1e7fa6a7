import { useState } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { keepOrder } from './sellableProductChanges.ts';

/** Products in an order that only changes with the view, which is the search and the category. */
export function useSteadyOrder<Product extends ProductChoice>(
  current: readonly Product[] | undefined,
  view: string,
) {
  const [shown, show] = useState({ view, current, products: current });
  if (shown.view === view && shown.current === current) return shown.products;
  const last = shown.view === view && shown.products;
  const products = last && current ? keepOrder(last, current) : current;
  show({ view, current, products });
  return products;
}
