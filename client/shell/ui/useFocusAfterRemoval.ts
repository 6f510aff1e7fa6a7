import { useEffect, useRef } from 'react';

/**
 * Moves the focus to the title of the list after the row with the focused button was deleted. Does not scroll there.
 */
export function useFocusAfterRemoval() {
  const list = useRef<HTMLElement>(null);
  const last = useRef<Element>(undefined);
  useEffect(() => {
    list.current?.addEventListener('focusin', ({ target }) => {
      last.current = target as Element;
    });
  }, []);
  useEffect(() => {
    if (!last.current || last.current.isConnected || document.activeElement !== document.body) return;
    last.current = undefined;
    list.current?.querySelector<HTMLElement>('.title')?.focus({ preventScroll: true });
  });
  return list;
}
