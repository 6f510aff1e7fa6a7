import { useState } from 'react';

/** Thousands of rows are drawn only as far as somebody scrolls: all of them would delay every press and key. */
export function useDrawnRows<Row>(rows: readonly Row[] | undefined) {
  const [count, setCount] = useState(50);
  const watchEnd = (end: HTMLElement | null) => {
    if (!end) return;
    const drawMore = ([place]: IntersectionObserverEntry[]) => place?.isIntersecting && setCount(2 * count);
    const observer = new IntersectionObserver(drawMore, { rootMargin: '100%' });
    observer.observe(end);
    return () => observer.disconnect();
  };
  const isCut = rows !== undefined && rows.length > count;
  return { drawn: rows?.slice(0, count), end: isCut && <div ref={watchEnd} /> };
}
