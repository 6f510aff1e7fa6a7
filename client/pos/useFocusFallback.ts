import { useEffect, useRef } from 'react';
import { findFrontDialog } from '../shell/ui/dialogHistory.ts';

/**
 * Focuses the element with the returned ref when nothing has the focus: the line, account or dialog with the pressed
 * button may be gone, and the next key would start at the top of the page. An open dialog gets the focus instead.
 */
export function useFocusFallback() {
  const fallback = useRef<HTMLElement>(null);
  useEffect(() => {
    // Deferred: nothing has the focus either while it moves from one field to the next, which commits the first one.
    const timer = setTimeout(() => {
      if (!document.activeElement?.matches('body, :disabled')) return;
      (findFrontDialog() ?? fallback.current)?.focus({ preventScroll: true });
    });
    return () => clearTimeout(timer);
  });
  return fallback;
}
