import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

/** The median interval of fast typing is longer. Wireless scanners send a key every 20 to 60 ms, with some pauses. */
const MAX_SCANNER_INTERVAL_MS = 70;
/** A longer pause starts a new text. The delay until a held key repeats is longer, too. */
const MAX_PAUSE_MS = 300;
/** Maximum interval between characters of one key press: some keyboards have a key for "000". */
const MAX_SAME_PRESS_MS = 15;
/** Barcodes of products have at least six digits. */
const MIN_CODE_LENGTH = 6;

/** True for text from a scanner. Uses the median interval, since single ones can be short or long for both. */
function isCode(text: string, gaps: readonly number[]): boolean {
  const [median = 0] = gaps.toSorted((a, b) => a - b).slice(gaps.length >> 1);
  return text.length >= MIN_CODE_LENGTH && new Set(text).size > 1 && median < MAX_SCANNER_INTERVAL_MS;
}

/** Content and selection of a field before the first key of a code. */
interface FieldState {
  field: HTMLInputElement;
  text: string;
  start: number | null;
  end: number | null;
}

function readFieldState(target: EventTarget | null): FieldState | undefined {
  const field = target as HTMLInputElement;
  if (!field.matches('input, textarea, select')) return undefined;
  return { field, text: field.value, start: field.selectionStart, end: field.selectionEnd };
}

/** Sets the text of a field as if it was typed, so that React updates the field's component. */
function typeInto(field: HTMLInputElement, text: string) {
  if (field.value === text) return;
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }));
}

function restoreField({ field, text, start, end }: FieldState) {
  typeInto(field, text);
  // Restores the selection, so that the next key replaces it.
  if (typeof start === 'number') field.setSelectionRange(start, end);
}

const findDialogs = () => [...document.querySelectorAll('.dialog')];

/** Search field for products; undefined if a dialog covers it. */
function findSearch() {
  const front = findDialogs().at(-1) ?? document;
  const search = front.querySelector<HTMLInputElement>('.products .tools input');
  return search?.offsetParent ? search : undefined;
}

function searchFor(code: string, openProducts: () => void) {
  // On phones the products are in a dialog of their own.
  if (!findSearch() && findDialogs().length === 0) flushSync(openProducts);
  const search = findSearch();
  if (!search) return;
  typeInto(search, code);
  search.focus();
  search.select();
}

/**
 * Sends scanned barcodes to the product search. A scanner works like a keyboard: its keys would go to the focused
 * element, and its Enter would press it. While another dialog is open, codes are ignored.
 */
export function useScanner(openProducts: () => void) {
  const latest = useRef(openProducts);
  latest.current = openProducts;
  useEffect(() => {
    let typed = '';
    let gaps: number[] = [];
    let before: FieldState | undefined;
    let time = 0;
    const listen = (event: KeyboardEvent) => {
      const { key, timeStamp, target } = event;
      if (key === 'Shift') return;
      const gap = timeStamp - time;
      time = timeStamp;
      if (event.repeat || gap > MAX_PAUSE_MS) typed = '';
      if (!typed) gaps = [];
      else if (key !== typed.at(-1) || gap > MAX_SAME_PRESS_MS) gaps.push(gap);
      if (key.length === 1) {
        if (!typed) before = readFieldState(target);
        typed += key;
        return;
      }
      const scanned = typed;
      typed = '';
      if (key !== 'Enter' || !isCode(scanned, gaps)) return;
      event.preventDefault();
      event.stopPropagation();
      if (before) restoreField(before);
      searchFor(scanned, latest.current);
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
}
