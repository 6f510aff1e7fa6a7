/** One page of a list, as a request asks for it. */
export interface Page {
  page: number;
  limit: number;
}

/** The whole number at the beginning of a text, as in "2abc"; none when there is none. */
export function leadingInteger(value: unknown): number | undefined {
  const number = Number.parseInt(String(value), 10);
  return Number.isNaN(number) ? undefined : number;
}

/** An export asks for so many rows at once. More of them would fill the memory that all companies share. */
export const MOST_ROWS = 5000;

/** Page and page size from the query of a list that has no closer bounds. */
export function readPage({ page, limit }: { page?: unknown; limit?: unknown }): Page {
  return {
    page: Math.max(leadingInteger(page) ?? 1, 1),
    limit: Math.min(Math.max(leadingInteger(limit) ?? 10, 1), MOST_ROWS),
  };
}

/** The pagination of a list. */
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

/** Its older form. */
export function legacyPageInfo({ page, limit }: Page, total: number) {
  return { total, page, limit, totalPages: Math.ceil(total / limit) };
}

/** The older form with the names of the newer one beside it. */
export function doublePageInfo(page: Page, total: number) {
  const info = legacyPageInfo(page, total);
  return { ...info, currentPage: page.page, itemsPerPage: page.limit, totalItems: total };
}

/** The same for a list that told its pages in another form once. */
export const withOlderNames = ({ currentPage, itemsPerPage, totalItems }: ReturnType<typeof pageInfo>) =>
  doublePageInfo({ page: currentPage, limit: itemsPerPage }, totalItems);
