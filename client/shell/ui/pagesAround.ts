const SHOWN = 5;

/** The pages to offer: five around the current one, the first and the last, with a gap for what lies between. */
export function pagesAround(page: number, pages: number): { number: number; isGap: boolean }[] {
  const from = Math.max(1, Math.min(page - 2, pages - SHOWN + 1));
  const isOffered = (number: number) =>
    number === 1 || number === pages || (number >= from && number < from + SHOWN);
  return Array.from({ length: pages }, (_, index) => index + 1)
    .filter(number => isOffered(number) || isOffered(number - 1))
    .map(number => ({ number, isGap: !isOffered(number) }));
}
