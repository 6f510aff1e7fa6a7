import { type ChangeEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { typedOver, useTypedOver } from '../../shell/ui/typedOver.ts';

/** Whether the number that was typed last was refused, so that its field shows the one before it. */
let isRefused = false;

/**
 * Handlers of a button that charges, saves or splits the order. Its press first settles the number that is being typed.
 * When that one is refused, the press does nothing else: the cashier would charge a number that she has not seen.
 */
export const settleNumbersFirst = {
  /** The browser leaves the field after this event. The second press of a double one belongs to the first. */
  onMouseDownCapture({ detail: count }: MouseEvent) {
    if (count < 2) isRefused = false;
  },
  onClickCapture(event: MouseEvent) {
    // A key presses no mouse button before, and the field was left by an earlier key.
    if (event.detail === 0) isRefused = false;
    // On an iPhone, a button takes the focus from no field.
    const { activeElement: field } = document;
    if (field instanceof HTMLInputElement) flushSync(() => field.blur());
    if (isRefused) event.stopPropagation();
  },
};

/**
 * The accounts write down at `pagehide` what is pending, so a field has to be earlier. Safari on a phone knows no
 * `beforeunload`, and Chromium does not put listeners that capture `pagehide` first.
 */
const ENDS = ['beforeunload', 'pagehide'];

/**
 * A field of the order. What is typed there counts once it is left, or with Enter: "12" is no "1" on its way, and what
 * another window charges meanwhile is no half of a price. "Back" and a reload leave it without a blur. `take` is false
 * when it refuses the number.
 */
export function useOnceLeft(text: string, take: (typed: string) => boolean) {
  /** None while the field shows what the order has. */
  const [typed, type] = useState<string>();
  /** The same for a field that goes before it is drawn again: no text counts twice. */
  const unsettled = useRef<string>(undefined);
  const settle = () => {
    const { current: last } = unsettled;
    unsettled.current = undefined;
    type(undefined);
    if (last !== undefined && last !== text) isRefused = !take(last);
  };
  const latest = useRef(settle);
  latest.current = settle;
  useEffect(() => {
    const leave = () => latest.current();
    for (const event of ENDS) window.addEventListener(event, leave, { capture: true });
    return () => {
      for (const event of ENDS) window.removeEventListener(event, leave, { capture: true });
      leave();
    };
  }, []);
  const value = typed ?? text;
  return {
    ...typedOver,
    ref: useTypedOver(value, typed !== undefined),
    value,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      unsettled.current = target.value;
      type(target.value);
    },
    onBlur: settle,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      if (event.key === 'Enter') flushSync(settle);
      typedOver.onKeyDown(event);
    },
  };
}
