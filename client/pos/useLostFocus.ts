import { useEffect, useRef } from 'react';

/**
 * Gives its place the focus whenever nothing has it: the line, the account or the dialog with the button that was
 * pressed may be gone, and the next key would begin at the top of the page.
 */
export function useLostFocus() {
  const place = useRef<HTMLElement>(null);
  useEffect(() => {
    if (document.activeElement?.matches('body, :disabled')) place.current?.focus({ preventScroll: true });
  });
  return place;
}
