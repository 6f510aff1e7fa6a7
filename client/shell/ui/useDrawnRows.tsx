import { useState } from 'react';

const FIRST = 50;

interface Options {
  /** Another search begins at the top. */
  search?: string | undefined;
  /** Reads more rows, where these are not all. */
  readOn?: (() => unknown) | undefined;
}

/** Thousands of rows are drawn, and read, only as far as somebody scrolls: all of them would delay every press and key. */
export function useDrawnRows<Row>(rows: readonly Row[] | undefined, { search = '', readOn }: Options = {}) {
  const [reached, setReached] = useState({ search, count: FIRST });
  const count = reached.search === search ? reached.count : FIRST;
  const isCut = rows !== undefined && rows.length > count;
  const watchEnd = (end: HTMLElement | null) => {
    if (!end) return;
    // A jump in the list may bring several at once: what holds now stands last.
    const goOn = (places: IntersectionObserverEntry[]) => {
      if (!places.at(-1)?.isIntersecting) return;
      if (isCut) setReached({ search, count: 2 * count });
      else readOn?.();
    };
    const observer = new IntersectionObserver(goOn, { rootMargin: '100%' });
    observer.observe(end);
    return () => observer.disconnect();
  };
  const isLonger = isCut || (rows !== undefined && readOn !== undefined);
  return { drawn: rows?.slice(0, count), end: isLonger && <span ref={watchEnd} className="skeleton" /> };
}
