import { type InfiniteData, keepPreviousData, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { request } from '../session/api.ts';
import { useReading } from './useReading.ts';

export type Parameters = Record<string, string | number | boolean | null | undefined>;

/** "/products?page=2", without what has no value. */
export function withQuery(path: string, parameters: Parameters): string {
  const given = Object.entries(parameters).filter(([, value]) => value !== undefined && value !== '');
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return given.length > 0 ? `${path}?${query}` : path;
}

const TYPING_PAUSE = 400;

/** A search field whose text counts once nobody has typed for a moment. */
export function useSearchField(first = '') {
  const [typed, type] = useState(first);
  const [text, setText] = useState(first);
  useEffect(() => {
    const timer = setTimeout(() => setText(typed.trim()), TYPING_PAUSE);
    return () => clearTimeout(timer);
  }, [typed]);
  return { typed, type, text };
}

/** Something that is being read. */
export interface Reading<Data> {
  data: Data | undefined;
  error: Error | null;
  isPending: boolean;
  isFetching: boolean;
  /** What is there answers an earlier question, until the next answer comes. */
  isPlaceholderData?: boolean;
  refetch: () => unknown;
  /** Reads the rows that follow those at hand; none when these are all. */
  readOn?: (() => unknown) | undefined;
}

/** Rows that are on the device and take the place of the server's pages. */
export interface Among<Row> extends Reading<Row[]> {
  /** What has narrowed them; something else begins on the first page. */
  narrowedBy: unknown;
  isFound?: (row: Row, search: string) => boolean;
}

/** How many rows a page may have; 0 stands for all of them. */
export const PAGE_SIZES = [5, 10, 20, 50, 0];

interface ListOptions<Row> {
  /** What the server narrows and sorts the list by. */
  parameters?: Parameters & { sortBy?: string };
  pageSize?: number;
  /** What the search begins with. */
  search?: string;
  /** What the server is asked for beside the text of the search. */
  searchParameters?: (search: string) => Parameters;
  /** False while it is not known yet what to ask for. */
  enabled?: boolean;
  among?: Among<Row> | undefined;
}

/** A page of records, the newest first, which follows the search. */
export function useList<Row>(path: string, options: ListOptions<Row> = {}) {
  const { parameters = {}, pageSize = 5, enabled = true, among } = options;
  const search = useSearchField(options.search);
  const [size, setSize] = useState(pageSize);
  const filters = JSON.stringify([search.text, parameters, size, among?.narrowedBy]);
  const [place, setPlace] = useState({ page: 1, filters });
  // Another search begins on its first page, and so does the list once nobody searches any more.
  if (place.filters !== filters) setPlace({ page: 1, filters });
  const { page } = place;
  const searched = search.text ? options.searchParameters?.(search.text) : {};
  const asked = { page, limit: size, sortOrder: 'DESC', search: search.text, ...searched, ...parameters };
  const turned = useQuery({
    queryKey: [path, asked],
    queryFn: () => request<Row[]>(withQuery(path, asked)),
    placeholderData: keepPreviousData,
    enabled: enabled && !among && size > 0,
  });
  const whole = useWholeList<Row>(path, asked, !among && size === 0);
  const query = size ? turned : whole;
  const found = among?.data?.filter(row => among.isFound?.(row, search.text) ?? true);
  const { total = 0, totalItems = total } = query.data?.pagination ?? {};
  const count = among ? found?.length : query.data && totalItems;
  const pages = size && count ? Math.ceil(count / size) : 1;
  const turnTo = (next: number) => setPlace({ page: next, filters });
  // The only record of the last page may have gone.
  if (count && page > pages) turnTo(pages);
  const { sortBy: _, ...narrowing } = parameters;
  return {
    path,
    search,
    /** Whether an empty list means that nothing fits, and not that there is nothing. */
    isNarrowed: [search.text, among, ...Object.values(narrowing)].some(Boolean),
    rows: among
      ? { ...among, data: found && pageOf(found, page, size) }
      : { ...query, data: query.data?.data },
    page,
    pages,
    /** None until the list has been read. */
    total: count,
    size,
    resize: setSize,
    turnTo,
  };
}

export type List<Row> = ReturnType<typeof useList<Row>>;

const MOST_ROWS = 100;

type PageOf<Row> = Awaited<ReturnType<typeof request<Row[]>>>;

/** A list without pages. It may be longer than anybody looks, so it is read as far as somebody scrolls. */
function useWholeList<Row>(path: string, asked: Parameters, enabled: boolean) {
  const { hasNextPage, fetchNextPage, ...query } = useInfiniteQuery({
    queryKey: [path, 'whole', asked],
    // Whoever leaves the screen also ends the reading of what was read before: that is what the signal is for.
    queryFn: ({ pageParam: page, signal }) =>
      signal.aborted
        ? Promise.reject(signal.reason)
        : request<Row[]>(withQuery(path, { ...asked, page, limit: MOST_ROWS })),
    initialPageParam: 1,
    getNextPageParam: ({ pagination }, read) => {
      return read.length < (pagination?.totalPages ?? 1) ? read.length + 1 : undefined;
    },
    select: joinPages,
    enabled,
  });
  return { ...query, readOn: hasNextPage ? () => fetchNextPage({ cancelRefetch: false }) : undefined };
}

const joinPages = <Row>({ pages }: InfiniteData<PageOf<Row>>) => ({
  pagination: pages[0]?.pagination,
  data: pages.flatMap(({ data }) => data),
});

/** How far the list has been turned, and how far it can be. */
export type Pages = Pick<List<unknown>, 'page' | 'pages' | 'total' | 'size' | 'resize' | 'turnTo'>;

const pageOf = <Row>(rows: Row[], page: number, size: number) =>
  size ? rows.slice((page - 1) * size, page * size) : rows;

/** Every row of a list, in the largest pages that the server gives. */
export async function readAll<Row>(path: string, parameters: Parameters) {
  const rows: Row[] = [];
  for (let page = 1, pages = 1; page <= pages; page += 1) {
    const answer = await request<Row[]>(withQuery(path, { ...parameters, page, limit: MOST_ROWS }));
    rows.push(...answer.data);
    pages = answer.pagination?.totalPages ?? 1;
  }
  return rows;
}

/** One record as the server has it now. */
export const useRecord = <Row>(path: string, id: number | string | undefined) =>
  useReading<Row>(`${path}/${id}`, { enabled: id !== undefined, gcTime: 0 });

/** Several things that a form needs, as one. Some may not be needed this time. */
export function together(...needed: (Reading<unknown> | false | undefined)[]): Reading<unknown> {
  const parts = needed.filter(part => !!part);
  return {
    data: parts.every(part => part.data !== undefined) || undefined,
    error: parts.find(part => part.error)?.error ?? null,
    isPending: parts.some(part => part.isPending),
    isFetching: parts.some(part => part.isFetching),
    refetch: () => Promise.all(parts.map(part => part.refetch())),
  };
}
