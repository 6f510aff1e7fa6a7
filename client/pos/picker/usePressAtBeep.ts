import { type PointerEvent, useRef } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { isScanning, waitForCode } from '../../shell/ui/guardCodes.ts';

interface Options {
  /** True while the list still shows the products of an earlier text, although a whole code is in the search. */
  isOutdated: boolean;
  onPick: (product: ProductChoice) => void;
  /** Picks what the whole code finds. `pressed` is undefined if the pressed product has left the list meanwhile. */
  onPickScanned: (pressed: ProductChoice | undefined) => void;
}

/**
 * Handlers for a list of products. Many cashiers press at the beep of the scanner, when the list shows the products of
 * half a code. Such a press waits for the whole code, and adds its product.
 */
export function usePressAtBeep({ isOutdated, onPick, onPickScanned }: Options) {
  const latest = useRef(onPickScanned);
  latest.current = onPickScanned;
  /** The press that waits. */
  const early = useRef<{ product?: ProductChoice }>(undefined);
  return {
    pick(product: ProductChoice) {
      if (early.current) early.current.product = product;
      else onPick(product);
    },
    listeners: {
      onPointerDownCapture({ target, timeStamp }: PointerEvent) {
        const isOnProduct = (target as Element).closest('button') !== null;
        early.current = isOnProduct && (isScanning(timeStamp) || isOutdated) ? {} : undefined;
      },
      // The click is missing if the pressed product has left the list.
      async onPointerUpCapture() {
        const { current: press } = early;
        if (!press) return;
        await waitForCode();
        if (early.current === press) early.current = undefined;
        latest.current(press.product);
      },
    },
  };
}
