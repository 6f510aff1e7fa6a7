const SHOWN = 5;

/** The pages to offer: five around the current one, the first and the last, with a gap for what lies between. */
export function pagesAround(page: number, pages: number): { number: number; isGap: boolean }[] {
  const from = Math.max(1, Math.min(page - 2, pages - SHOWN + 1));
  const around = Array.from({ length: Math.min(SHOWN, pages) }, (_, index) => from + index);
  const offered = new Set([1, ...around, pages]);
  const gaps = [2, from + SHOWN].filter(number => number < pages && !offered.has(number));
  return [...offered, ...gaps]
    .sort((a, b) => a - b)
    .map(number => ({ number, isGap: gaps.includes(number) }));
}
