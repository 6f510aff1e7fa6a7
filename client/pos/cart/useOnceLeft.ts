import { type ChangeEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { typedOver, useTypedOver } from '../../shell/ui/typedOver.ts';

/**
 * The accounts write down at `pagehide` what is pending, so a field has to be earlier. Safari on a phone knows no
 * `beforeunload`, and Chromium does not put listeners that capture `pagehide` first.
 */
const ENDS = ['beforeunload', 'pagehide'];

/**
 * A field of the order. What is typed there counts once it is left, or with Enter: "12" is no "1" on its way, and what
 * another window charges meanwhile is no half of a price. "Back" and a reload leave it without a blur.
 */
export function useOnceLeft(text: string, take: (typed: string) => void) {
  /** None while the field shows what the order has. */
  const [typed, type] = useState<string>();
  /** The same for a field that goes before it is drawn again: no text counts twice. */
  const unsettled = useRef<string>(undefined);
  const settle = () => {
    const { current: last } = unsettled;
    unsettled.current = undefined;
    type(undefined);
    if (last !== undefined && last !== text) take(last);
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
