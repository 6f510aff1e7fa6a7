import { useState } from 'react';

const INITIAL_COUNT = 50;

interface Options {
  /** A new search begins with the first rows. */
  search?: string | undefined;
  /** Reads more rows; undefined after the last ones. */
  readOn?: (() => unknown) | undefined;
}

/** Infinite scroll: reads and renders rows as far as the user scrolls. Thousands would delay every press and key. */
export function useInfiniteScroll<Row>(
  rows: readonly Row[] | undefined,
  { search = '', readOn }: Options = {},
) {
  const [limit, setLimit] = useState({ search, count: INITIAL_COUNT });
  const count = limit.search === search ? limit.count : INITIAL_COUNT;
  const isCut = rows !== undefined && rows.length > count;
  const watchEnd = (end: HTMLElement | null) => {
    if (!end) return;
    // A jump in the list may report several changes at once; the last one is current.
    const extend = (intersections: IntersectionObserverEntry[]) => {
      if (!intersections.at(-1)?.isIntersecting) return;
      if (isCut) setLimit({ search, count: 2 * count });
      else readOn?.();
    };
    const observer = new IntersectionObserver(extend, { rootMargin: '100%' });
    observer.observe(end);
    return () => observer.disconnect();
  };
  const isLonger = isCut || (rows !== undefined && readOn !== undefined);
  return { drawn: rows?.slice(0, count), end: isLonger && <span ref={watchEnd} className="skeleton" /> };
}
