import { useEffect, useRef } from 'react';

/**
 * Gives its place the focus whenever nothing has it: the line, the account or the dialog with the button that was
 * pressed may be gone, and the next key would begin at the top of the page. While a dialog is open, it stays there.
 */
export function useLostFocus() {
  const place = useRef<HTMLElement>(null);
  useEffect(() => {
    // Nothing has it either while it goes from one field to the next, and what was typed in the first one counts just then.
    const settled = setTimeout(() => {
      if (!document.activeElement?.matches('body, :disabled')) return;
      const dialog = [...document.querySelectorAll<HTMLElement>('.dialog')].at(-1);
      (dialog ?? place.current)?.focus({ preventScroll: true });
    });
    return () => clearTimeout(settled);
  });
  return place;
}
