import { flushSync } from 'react-dom';
import { findFrontDialog, isDialogOpen } from '../../shell/ui/dialogHistory.ts';
import { useCodeSearch } from '../../shell/ui/guardCodes.ts';

/** Search field for products; undefined if a dialog covers it. */
function findSearch() {
  const front = findFrontDialog() ?? document;
  const search = front.querySelector<HTMLInputElement>('.products .tools input');
  return search?.offsetParent ? search : undefined;
}

/** Sends scanned codes to the product search. On phones, the products are in a dialog of their own, which opens. */
export function useScanner(openProducts: () => void) {
  useCodeSearch(() => {
    if (!findSearch() && !isDialogOpen()) flushSync(openProducts);
    return findSearch();
  });
}
