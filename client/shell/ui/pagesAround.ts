const NEAR = 2;

/** The pages to offer: the first, the last and those near the current one, with a gap for what lies between. */
export function pagesAround(page: number, pages: number): { number: number; isGap: boolean }[] {
  const numbers = Array.from({ length: pages }, (_, index) => index + 1);
  const isOffered = (number: number) => number === 1 || number === pages || Math.abs(number - page) <= NEAR;
  return numbers
    .filter(number => isOffered(number) || isOffered(number - 1))
    .map(number => ({ number, isGap: !isOffered(number) }));
}
