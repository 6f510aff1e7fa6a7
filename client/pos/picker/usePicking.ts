import { useCallback, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import type { Presentation, Product } from '../../shell/records/records.ts';
import { request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { newLine } from '../cart/cart.ts';
import type { Cart } from '../cart/useCart.ts';

/** Puts a product into the cart; where it is sold in several forms, somebody chooses one first. */
export function usePicking(cart: Cart, onChoose: (product: Product, presentations: Presentation[]) => void) {
  const { t } = useTexts();
  const pick = async (product: Product) => {
    if (product.item_type === 'service') return cart.add(newLine(product));
    try {
      const path = `/product-presentations/by-product/${product.product_id}`;
      const presentations = (await request<Presentation[]>(path)).data.filter(each => each.is_active);
      if (presentations.length > 1) onChoose(product, presentations);
      else latest.current.cart.add(newLine(product, presentations[0]));
    } catch (error) {
      toastService.error(t('common.error'), (error as Error).message);
    }
  };
  // The tiles keep one function for good, which does what the screen would do now.
  const latest = useRef({ pick, cart });
  latest.current = { pick, cart };
  return useCallback((product: Product) => latest.current.pick(product), []);
}
