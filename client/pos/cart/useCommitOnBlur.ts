import { type ChangeEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { selectOnFocus, useReselectOnChange } from '../../shell/ui/selectOnFocus.ts';

/** True if the last typed number was refused, so that its field shows the previous one again. */
let isRefused = false;

/**
 * Handlers for buttons that charge, save or split the order. A press first commits the number that is being typed. If
 * that is refused, the press does nothing else: the cashier would charge an amount that she has not seen.
 */
export const commitNumbersFirst = {
  /** Runs before the browser blurs the field. The second press of a double click belongs to the first. */
  onMouseDownCapture({ detail: count }: MouseEvent) {
    if (count < 2) isRefused = false;
  },
  onClickCapture(event: MouseEvent) {
    // A click by keyboard has no `mousedown`, and an earlier key has already left the field.
    if (event.detail === 0) isRefused = false;
    // On an iPhone, pressing a button does not blur the field.
    const { activeElement: field } = document;
    if (field instanceof HTMLInputElement) flushSync(() => field.blur());
    if (isRefused) event.stopPropagation();
  },
};

/**
 * Fields have to commit before the accounts store pending updates at `pagehide`. Safari on phones has no
 * `beforeunload`, and Chromium does not call capturing listeners of `pagehide` first.
 */
const UNLOAD_EVENTS = ['beforeunload', 'pagehide'];

/**
 * Commit on blur: props of a field whose text counts once the field is left, or after Enter. While "12" is typed, "1"
 * must not be applied, nor charged by another window. Also commits before the page is left, which causes no blur.
 * `commit` returns false if it refuses the number.
 */
export function useCommitOnBlur(text: string, commit: (typed: string) => boolean) {
  /** Undefined while the field shows the value of the order. */
  const [typed, type] = useState<string>();
  /** The same as a ref: a field can be removed before it renders again, and must not commit its text twice. */
  const uncommitted = useRef<string>(undefined);
  const commitTyped = () => {
    const { current: last } = uncommitted;
    uncommitted.current = undefined;
    type(undefined);
    if (last !== undefined && last !== text) isRefused = !commit(last);
  };
  const latest = useRef(commitTyped);
  latest.current = commitTyped;
  useEffect(() => {
    const leave = () => latest.current();
    for (const event of UNLOAD_EVENTS) window.addEventListener(event, leave, { capture: true });
    return () => {
      for (const event of UNLOAD_EVENTS) window.removeEventListener(event, leave, { capture: true });
      leave();
    };
  }, []);
  const value = typed ?? text;
  return {
    ...selectOnFocus,
    ref: useReselectOnChange(value, typed !== undefined),
    value,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      uncommitted.current = target.value;
      type(target.value);
    },
    onBlur: commitTyped,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      if (event.key === 'Enter') flushSync(commitTyped);
      selectOnFocus.onKeyDown(event);
    },
  };
}
