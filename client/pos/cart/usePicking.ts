import { useCallback, useRef } from 'react';
import type { Presentation, ProductChoice } from '../../catalog/records.ts';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { newLine } from '../bill/cart.ts';
import { readPresentations } from '../picker/shelf.ts';
import type { Cart } from './useCart.ts';

/**
 * Puts a product into the cart that is in front when it is pressed. Where it is sold in several forms, somebody
 * chooses one first.
 */
export function usePicking(
  cart: Cart,
  onChoose: (product: ProductChoice, presentations: Presentation[]) => void,
) {
  const { t } = useTexts();
  const pick = async (product: ProductChoice) => {
    // Nobody waits for the server where there is nothing to choose.
    if (product.item_type === 'service' || !product.has_presentations) return cart.add(newLine(product));
    try {
      const presentations = await readPresentations(product.product_id);
      if (presentations.length > 1) onChoose(product, presentations);
      else cart.add(newLine(product, presentations[0]));
    } catch (error) {
      toastService.error(t('common.error'), (error as Error).message);
    }
  };
  // The tiles keep one function for good, which does what the screen would do now.
  const latest = useRef(pick);
  latest.current = pick;
  return useCallback((product: ProductChoice) => latest.current(product), []);
}
