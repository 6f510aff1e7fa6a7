import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

/** Half of the keys of a quick hand take longer. Wireless scanners send one every 20 to 60 ms, and pause in between. */
const FASTEST_HAND_MS = 70;
/** A longer pause begins another text. The pause before a held key repeats itself is longer, too. */
const LONGEST_PAUSE_MS = 300;
/** Some keyboards have a key for three zeros, which come within this time. */
const SAME_PRESS_MS = 15;
/** The codes on goods have six digits and more. */
const SHORTEST_CODE = 6;

/** Tells a scanner from a hand by the median time between the keys, since single ones can be slow or quick in both. */
function isCode(text: string, gaps: readonly number[]): boolean {
  const [median = 0] = gaps.toSorted((a, b) => a - b).slice(gaps.length >> 1);
  return text.length >= SHORTEST_CODE && new Set(text).size > 1 && median < FASTEST_HAND_MS;
}

/** What a field held before the first key of a code. */
interface Before {
  field: HTMLInputElement;
  text: string;
  start: number | null;
  end: number | null;
}

function lookAt(target: EventTarget | null): Before | undefined {
  const field = target as HTMLInputElement;
  if (!field.matches('input, textarea, select')) return undefined;
  return { field, text: field.value, start: field.selectionStart, end: field.selectionEnd };
}

/** As if somebody had typed it: what the field belongs to hears of it. */
function write(field: HTMLInputElement, text: string) {
  if (field.value === text) return;
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }));
}

function takeBack({ field, text, start, end }: Before) {
  write(field, text);
  // What was selected is replaced by the next key, as before.
  if (typeof start === 'number') field.setSelectionRange(start, end);
}

const findDialogs = () => [...document.querySelectorAll('.dialog')];

/** The search for products, unless something covers it. */
function findSearch() {
  const front = findDialogs().at(-1) ?? document;
  const search = front.querySelector<HTMLInputElement>('.products .tools input');
  return search?.offsetParent ? search : undefined;
}

function searchFor(code: string, openProducts: () => void) {
  // On a phone the products are in a dialog of their own.
  if (!findSearch() && findDialogs().length === 0) flushSync(openProducts);
  const search = findSearch();
  if (!search) return;
  write(search, code);
  search.focus();
  search.select();
}

/**
 * A scanner types into whatever has the focus, and its Enter presses it. Here its codes go to the search for products; with
 * another dialog in front they change nothing.
 */
export function useScanner(openProducts: () => void) {
  const latest = useRef(openProducts);
  latest.current = openProducts;
  useEffect(() => {
    let typed = '';
    let gaps: number[] = [];
    let before: Before | undefined;
    let time = 0;
    const listen = (event: KeyboardEvent) => {
      const { key, timeStamp, target } = event;
      if (key === 'Shift') return;
      const gap = timeStamp - time;
      time = timeStamp;
      if (event.repeat || gap > LONGEST_PAUSE_MS) typed = '';
      if (!typed) gaps = [];
      else if (key !== typed.at(-1) || gap > SAME_PRESS_MS) gaps.push(gap);
      if (key.length === 1) {
        if (!typed) before = lookAt(target);
        typed += key;
        return;
      }
      const scanned = typed;
      typed = '';
      if (key !== 'Enter' || !isCode(scanned, gaps)) return;
      event.preventDefault();
      event.stopPropagation();
      if (before) takeBack(before);
      searchFor(scanned, latest.current);
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
}
