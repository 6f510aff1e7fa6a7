import { type MouseEvent, useRef } from 'react';

/** How soon the second press of a double one follows, in milliseconds, and how many pixels away. */
export const DOUBLE_PRESS = 400;
const NEAR = 24;

/**
 * Lets the second press of a double one act only on the button that had the first. Something else may lie under the
 * finger by then: the next line of the order, or what a dialog has covered. And no form is sent twice.
 */
export function useDoublePress() {
  const first = useRef({ control: null as Element | null, time: Number.NEGATIVE_INFINITY, x: 0, y: 0 });
  return (event: MouseEvent) => {
    const { timeStamp: time, clientX: x, clientY: y } = event;
    const control = (event.target as Element).closest('button, label');
    const { current: before } = first;
    const isDouble = time - before.time < DOUBLE_PRESS && Math.hypot(x - before.x, y - before.y) < NEAR;
    const isMeant = control === before.control && !control?.matches('[type=submit]');
    // Keys press without a place, and go where they are led.
    if (!isDouble || isMeant || event.detail === 0) {
      first.current = { control, time, x, y };
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  };
}
