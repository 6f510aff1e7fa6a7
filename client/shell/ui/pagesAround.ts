const MAX_SHOWN = 5;

/** Pages to offer: five around the current one, the first and the last, with gaps between. */
export function pagesAround(page: number, pages: number): { number: number; isGap: boolean }[] {
  const from = Math.max(1, Math.min(page - 2, pages - MAX_SHOWN + 1));
  const around = Array.from({ length: Math.min(MAX_SHOWN, pages) }, (_, index) => from + index);
  const offered = new Set([1, ...around, pages]);
  const gaps = [2, from + MAX_SHOWN].filter(number => number < pages && !offered.has(number));
  return [...offered, ...gaps]
    .sort((a, b) => a - b)
    .map(number => ({ number, isGap: gaps.includes(number) }));
}
