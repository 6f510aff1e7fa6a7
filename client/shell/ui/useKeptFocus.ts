import { useEffect, useRef } from 'react';

/**
 * A row that is deleted takes along the button that had the focus. The title of its list gets it then, without scrolling
 * there.
 */
export function useKeptFocus() {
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
