import { useState } from 'react';

const FIRST = 50;

/**
 * Thousands of rows are drawn only as far as somebody scrolls: all of them would delay every press and key. Another
 * search begins at the top.
 */
export function useDrawnRows<Row>(rows: readonly Row[] | undefined, search = '') {
  const [reached, setReached] = useState({ search, count: FIRST });
  const count = reached.search === search ? reached.count : FIRST;
  const watchEnd = (end: HTMLElement | null) => {
    if (!end) return;
    const drawMore = ([place]: IntersectionObserverEntry[]) =>
      place?.isIntersecting && setReached({ search, count: 2 * count });
    const observer = new IntersectionObserver(drawMore, { rootMargin: '100%' });
    observer.observe(end);
    return () => observer.disconnect();
  };
  const isCut = rows !== undefined && rows.length > count;
  return { drawn: rows?.slice(0, count), end: isCut && <span ref={watchEnd} className="skeleton" /> };
}
