import { useEffect } from 'react';

/**
 * What tells a scanner from a hand. It types a key every 5 to 30 ms, and no hand presses seven in a row so fast, the last
 * of them Enter. Some keyboards write three zeros at once, though, and a key that is held down as many as it likes. The
 * codes on goods have six digits and more.
 */
const FASTEST_HAND = 40;
const SHORTEST_CODE = 6;
const isCode = (typed: string) => typed.length >= SHORTEST_CODE && new Set(typed).size > 1;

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

/** The search for products, unless something covers it. */
function findSearch() {
  const front = [...document.querySelectorAll('.dialog')].at(-1) ?? document;
  const search = front.querySelector<HTMLInputElement>('.products .tools input');
  return search?.offsetParent ? search : undefined;
}

/**
 * A scanner types into whatever has the focus, and its Enter presses it. Here its codes go to the search for products; with
 * another dialog in front they change nothing.
 */
export function useScanner() {
  useEffect(() => {
    let code = '';
    let before: Before | undefined;
    let time = 0;
    const listen = (event: KeyboardEvent) => {
      const { key, timeStamp, target } = event;
      if (key === 'Shift') return;
      if (timeStamp - time > FASTEST_HAND) code = '';
      time = timeStamp;
      if (key.length === 1) {
        if (!code) before = lookAt(target);
        code += key;
        return;
      }
      const scanned = code;
      code = '';
      if (key !== 'Enter' || !isCode(scanned)) return;
      event.preventDefault();
      event.stopPropagation();
      if (before) takeBack(before);
      const search = findSearch();
      if (!search) return;
      write(search, scanned);
      search.focus();
      search.select();
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
}
