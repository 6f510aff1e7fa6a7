import { useCallback, useRef } from 'react';
import type { ProductChoice } from '../../catalog/records.ts';
import { newLine } from '../bill/cart.ts';
import type { Cart } from './useCart.ts';

/** Puts what is pressed into the account that is in front. Of several forms somebody chooses one first. */
export function usePicking(cart: Cart, onChoose: (product: ProductChoice) => void) {
  const pick = (product: ProductChoice) => {
    const [first, ...others] = product.presentations ?? [];
    if (others.length > 0) onChoose(product);
    else cart.add(newLine(product, first));
  };
  // The tiles keep one function for good, which does what the screen would do now.
  const latest = useRef(pick);
  latest.current = pick;
  return useCallback((product: ProductChoice) => latest.current(product), []);
}
