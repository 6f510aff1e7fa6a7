import { type InfiniteData, keepPreviousData, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { request } from '../session/api.ts';
import { exactMatchesFirst } from '../values/exactMatchesFirst.ts';
import { foldText } from '../values/foldText.ts';
import { useApiQuery } from './useApiQuery.ts';

export type QueryParameters = Record<string, string | number | boolean | null | undefined>;

/** "/products?page=2", without parameters that have no value. */
export function withQuery(path: string, parameters: QueryParameters): string {
  const given = Object.entries(parameters).filter(([, value]) => value !== undefined && value !== '');
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return given.length > 0 ? `${path}?${query}` : path;
}

const TYPING_PAUSE_MS = 400;

/** Search field with a debounced text. */
export function useSearchField(first = '') {
  const [typed, type] = useState(first);
  const [text, setText] = useState(first);
  useEffect(() => {
    const timer = setTimeout(() => setText(typed.trim()), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [typed]);
  return { typed, type, text };
}
type SearchField = ReturnType<typeof useSearchField>;

/** State of a query. */
export interface QueryState<Data> {
  data: Data | undefined;
  error: Error | null;
  isPending: boolean;
  isFetching: boolean;
  /** True while `data` belongs to the previous parameters. */
  isPlaceholderData?: boolean;
  /** False while `data` comes from the cache. */
  isFetchedAfterMount?: boolean;
  refetch: () => unknown;
  /** Reads the next rows; undefined after the last ones. */
  readOn?: (() => unknown) | undefined;
}

/** Rows that are already on the device and replace the server's pages. */
export interface LocalRows<Row> extends QueryState<Row[]> {
  /** The active filter; a change leads back to the first page. */
  narrowedBy: unknown;
  isFound?: (row: Row, search: string) => boolean;
  /** Codes of a row, normalized by `foldText`. Rows with exactly the searched code come first. */
  codesOf?: (row: Row) => readonly string[];
}

/** Numbers of rows per page that the user can choose; 0 means all rows. */
export const PAGE_SIZES = [5, 10, 20, 50, 0];

interface ListOptions<Row> {
  /** Filters and sorting on the server. */
  parameters?: QueryParameters & { sortBy?: string };
  pageSize?: number;
  /** Initial text of the search. */
  search?: string;
  /** Additional parameters that depend on the search text. */
  searchParameters?: (search: string) => QueryParameters;
  /** False while the parameters are not known yet. */
  enabled?: boolean;
  localRows?: LocalRows<Row> | undefined;
}

/** A paginated list of records with a search, the newest first. */
export function useList<Row>(path: string, options: ListOptions<Row> = {}) {
  const { parameters = {}, pageSize = 5, enabled = true, localRows } = options;
  const search = useSearchField(options.search);
  const [size, setSize] = useState(pageSize);
  const otherFilters = JSON.stringify([parameters, size, localRows?.narrowedBy]);
  const filters = otherFilters + search.text;
  const [position, setPosition] = useState({ page: 1, filters });
  // A changed search or filter leads back to the first page.
  if (position.filters !== filters) setPosition({ page: 1, filters });
  const { page } = position;
  const searchParameters = search.text ? options.searchParameters?.(search.text) : {};
  const requestParameters = {
    page,
    limit: size,
    sortOrder: 'DESC',
    search: search.text,
    ...searchParameters,
    ...parameters,
  };
  const paged = useQuery({
    queryKey: [path, requestParameters],
    queryFn: () => request<Row[]>(withQuery(path, requestParameters)),
    placeholderData: keepPreviousData,
    enabled: enabled && !localRows && size > 0,
  });
  const unpaged = useWholeList<Row>(path, requestParameters, !localRows && size === 0);
  const query = size ? paged : unpaged;
  const matching = localRows?.data?.filter(row => localRows.isFound?.(row, search.text) ?? true);
  const found =
    matching && exactMatchesFirst(matching, foldText(search.text), row => localRows?.codesOf?.(row) ?? []);
  const { total = 0, totalItems = total } = query.data?.pagination ?? {};
  const count = localRows ? found?.length : query.data && totalItems;
  const pageCount = size && count ? Math.ceil(count / size) : 1;
  const turnTo = (next: number) => setPosition({ page: next, filters });
  // The current page disappears when its only record is deleted.
  if (count && page > pageCount) turnTo(pageCount);
  const rows = localRows
    ? { ...localRows, data: found && pageOf(found, page, size) }
    : { ...query, data: query.data?.data };
  const isKnownEmpty = useIsKnownEmpty(search, otherFilters, isAnswered(rows) ? count : undefined);
  const isSearching = rows.data?.length === 0 && !isKnownEmpty;
  const { sortBy: _, ...filterValues } = parameters;
  return {
    path,
    search,
    /** True if an empty list means that no record matches, not that there are none. */
    isNarrowed: [search.text, localRows, ...Object.values(filterValues)].some(Boolean),
    rows: isSearching ? { ...rows, data: undefined, isPending: true } : rows,
    page,
    pages: pageCount,
    /** Undefined until the list has been read. */
    total: isSearching ? undefined : count,
    size,
    resize: setSize,
    turnTo,
  };
}

export type List<Row> = ReturnType<typeof useList<Row>>;

/** False while the data of a query is that of an earlier request. */
export const isAnswered = ({
  data,
  error,
  isPlaceholderData,
  isFetchedAfterMount,
  isFetching,
}: QueryState<unknown>) =>
  data !== undefined && !error && !isPlaceholderData && (isFetchedAfterMount !== false || !isFetching);

/**
 * True if the typed search is known to find nothing. A longer text cannot find more than a shorter one, so the message
 * stays while the user types on, and disappears when the text is corrected. `count` is the number of records that the
 * search for `text` has found, undefined until it is answered.
 */
function useIsKnownEmpty(
  { typed, text }: Pick<SearchField, 'typed' | 'text'>,
  otherFilters: string,
  count: number | undefined,
): boolean {
  /** The last search that found nothing, until another one finds something. */
  const [empty, setEmpty] = useState<{ text: string; otherFilters: string }>();
  const isSame = empty?.text === text && empty.otherFilters === otherFilters;
  if (count === 0 && !isSame) setEmpty({ text, otherFilters });
  if (count && empty) setEmpty(undefined);
  return empty?.otherFilters === otherFilters && typed.trim().startsWith(empty.text);
}

const MAX_PAGE_SIZE = 100;

type PageResponse<Row> = Awaited<ReturnType<typeof request<Row[]>>>;

/** Infinite query for a list without pages. Long lists are read only as far as the user scrolls. */
function useWholeList<Row>(path: string, requestParameters: QueryParameters, enabled: boolean) {
  const { hasNextPage, fetchNextPage, ...query } = useInfiniteQuery({
    queryKey: [path, 'whole', requestParameters],
    // Using `signal` lets React Query cancel the refetch of the earlier pages when the user leaves the screen.
    queryFn: ({ pageParam: page, signal }) =>
      signal.aborted
        ? Promise.reject(signal.reason)
        : request<Row[]>(withQuery(path, { ...requestParameters, page, limit: MAX_PAGE_SIZE })),
    initialPageParam: 1,
    getNextPageParam: ({ pagination }, read) => {
      return read.length < (pagination?.totalPages ?? 1) ? read.length + 1 : undefined;
    },
    select: joinPages,
    placeholderData: keepPreviousData,
    enabled,
  });
  return { ...query, readOn: hasNextPage ? () => fetchNextPage({ cancelRefetch: false }) : undefined };
}

const joinPages = <Row>({ pages }: InfiniteData<PageResponse<Row>>) => ({
  pagination: pages[0]?.pagination,
  data: pages.flatMap(({ data }) => data),
});

/** State and controls of the pagination. */
export type Pages = Pick<List<unknown>, 'page' | 'pages' | 'total' | 'size' | 'resize' | 'turnTo'>;

const pageOf = <Row>(rows: Row[], page: number, size: number) =>
  size ? rows.slice((page - 1) * size, page * size) : rows;

/** Reads all rows of a list, in the largest pages that the server allows. */
export async function readAll<Row>(path: string, parameters: QueryParameters) {
  const rows: Row[] = [];
  for (let page = 1, pageCount = 1; page <= pageCount; page += 1) {
    const answer = await request<Row[]>(withQuery(path, { ...parameters, page, limit: MAX_PAGE_SIZE }));
    rows.push(...answer.data);
    pageCount = answer.pagination?.totalPages ?? 1;
  }
  return rows;
}

/** Reads one record. It is not kept in the cache, so that a dialog never opens with old data. */
export const useRecord = <Row>(path: string, id: number | string | undefined) =>
  useApiQuery<Row>(`${path}/${id}`, { enabled: id !== undefined, gcTime: 0 });

/** Combines several queries into one, for a form that needs them all. Falsy ones are skipped. */
export function combineQueries(...needed: (QueryState<unknown> | false | undefined)[]): QueryState<unknown> {
  const parts = needed.filter(part => !!part);
  return {
    data: parts.every(part => part.data !== undefined) || undefined,
    error: parts.find(part => part.error)?.error ?? null,
    isPending: parts.some(part => part.isPending),
    isFetching: parts.some(part => part.isFetching),
    isFetchedAfterMount: parts.every(part => part.isFetchedAfterMount !== false),
    refetch: () => Promise.all(parts.map(part => part.refetch())),
  };
}
