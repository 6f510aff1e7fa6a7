import { flushSync } from 'react-dom';
import { useCodeSearch } from '../../shell/ui/guardCodes.ts';

const findDialogs = () => [...document.querySelectorAll('.dialog')];

/** Search field for products; undefined if a dialog covers it. */
function findSearch() {
  const front = findDialogs().at(-1) ?? document;
  const search = front.querySelector<HTMLInputElement>('.products .tools input');
  return search?.offsetParent ? search : undefined;
}

/** Sends scanned codes to the product search. On phones, the products are in a dialog of their own, which opens. */
export function useScanner(openProducts: () => void) {
  useCodeSearch(() => {
    if (!findSearch() && findDialogs().length === 0) flushSync(openProducts);
    return findSearch();
  });
}
