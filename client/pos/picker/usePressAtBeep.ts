import { type MouseEvent, type PointerEvent, useRef } from 'react';
import { isScanning, waitForCode } from '../../shell/ui/guardCodes.ts';

interface Options {
  /** True while the list shows the products of an earlier text, although a whole code is in the search. */
  isOutdated: boolean;
  pickScanned: () => unknown;
}

/**
 * Handlers for a list of products. Many cashiers press at the beep of the scanner, when the list shows the products of
 * half a code. Such a press waits for the whole code, and adds its product.
 */
export function usePressAtBeep({ isOutdated, pickScanned }: Options) {
  const latest = useRef(pickScanned);
  latest.current = pickScanned;
  const isEarly = useRef(false);
  return {
    onPointerDownCapture({ target, timeStamp }: PointerEvent) {
      const isOnProduct = (target as Element).closest('button') !== null;
      isEarly.current = isOnProduct && (isScanning(timeStamp) || isOutdated);
    },
    // Not at the click, which is missing if the pressed product has left the list meanwhile.
    onPointerUpCapture() {
      if (isEarly.current) waitForCode().then(() => latest.current());
    },
    onClickCapture(event: MouseEvent) {
      // A click by keyboard has no `pointerdown`.
      if (isEarly.current && event.detail > 0) event.stopPropagation();
    },
  };
}
