/** Requested page of a list. */
export interface Page {
  page: number;
  limit: number;
}

/** Reads the integer at the beginning of a text, as in "2abc". Returns undefined if there is none. */
export function leadingInteger(value: unknown): number | undefined {
  const number = Number.parseInt(String(value), 10);
  return Number.isNaN(number) ? undefined : number;
}

/** Maximum page size, which exports use. More rows would fill the memory that all companies share. */
export const MAX_PAGE_SIZE = 5000;

/** Reads page and page size from the query of a list, with the general limits. */
export function readPage({ page, limit }: { page?: unknown; limit?: unknown }): Page {
  return {
    page: Math.max(leadingInteger(page) ?? 1, 1),
    limit: Math.min(Math.max(leadingInteger(limit) ?? 10, 1), MAX_PAGE_SIZE),
  };
}

/** Rows of a page, as LIMIT and OFFSET. */
export const rowRangeOf = ({ page, limit }: Page): RowRange => ({ limit, offset: (page - 1) * limit });

interface RowRange {
  limit: number;
  offset: number;
}

/**
 * Reads rows of a list from its nearer end, so that the last page is as fast as the first. `read` must sort in reverse
 * order if `isReversed` is true.
 */
export async function readFromNearerEnd<Row>(
  { limit, offset, total, canReverse = true }: RowRange & { total: number; canReverse?: boolean },
  read: (range: RowRange, isReversed: boolean) => Promise<Row[]>,
): Promise<Row[]> {
  const size = Math.min(limit, total - offset);
  if (size <= 0) return [];
  const behind = total - offset - size;
  const isReversed = canReverse && offset > behind;
  const rows = await read({ limit: size, offset: isReversed ? behind : offset }, isReversed);
  return isReversed ? rows.reverse() : rows;
}

/** Pagination of a response. */
export function pageInfo({ page, limit }: Page, total: number) {
  const totalPages = Math.ceil(total / limit);
  return {
    currentPage: page,
    totalPages,
    totalItems: total,
    itemsPerPage: limit,
    hasNextPage: page < totalPages,
    hasPrevPage: page > 1,
  };
}

/** Pagination with the member names of earlier versions. */
export function legacyPageInfo({ page, limit }: Page, total: number) {
  return { total, page, limit, totalPages: Math.ceil(total / limit) };
}

/** Pagination with both the current and the earlier member names. */
export function doublePageInfo(page: Page, total: number) {
  const info = legacyPageInfo(page, total);
  return { ...info, currentPage: page.page, itemsPerPage: page.limit, totalItems: total };
}

/** Adds the earlier member names, for lists that had them in earlier versions. */
export const withOlderNames = ({ currentPage, itemsPerPage, totalItems }: ReturnType<typeof pageInfo>) =>
  doublePageInfo({ page: currentPage, limit: itemsPerPage }, totalItems);
