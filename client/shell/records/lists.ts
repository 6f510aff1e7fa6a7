import { keepPreviousData, useMutation, useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { request } from './api.ts';
import { toastService } from './notifications.ts';
import { queryClient } from './queryClient.ts';
import { useTexts } from './texts/useTexts.ts';

type Parameters = Record<string, string | number | boolean | null | undefined>;

/** "/products?page=2", without what has no value. */
export function withQuery(path: string, parameters: Parameters): string {
  const given = Object.entries(parameters).filter(([, value]) => value !== undefined && value !== '');
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return given.length > 0 ? `${path}?${query}` : path;
}

/** A search field whose text counts once nobody has typed for a moment. */
export function useSearchField({ debounceMs = 400 } = {}) {
  const [typed, type] = useState('');
  const [text, setText] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => setText(typed.trim()), debounceMs);
    return () => clearTimeout(timer);
  }, [typed, debounceMs]);
  return { typed, type, text };
}

/** How many rows a page may have; 0 stands for all of them. */
export const PAGE_SIZES = [5, 10, 20, 50, 0];

interface ListOptions<Row> {
  /** What the server narrows and sorts the list by. */
  parameters: Parameters & { sortBy: string };
  pageSize?: number;
  /** The rows that follow the search, when all of them are on the device already. */
  among?: ((search: string) => Row[]) | undefined;
}

/** A page of records, the newest first, which follows the search. */
export function useList<Row>(path: string, { parameters, pageSize = 5, among }: ListOptions<Row>) {
  const search = useSearchField();
  const [size, setSize] = useState(pageSize);
  const filters = JSON.stringify([search.text, parameters, size, among !== undefined]);
  const [place, setPlace] = useState({ page: 1, filters });
  // Another search begins on its first page.
  const page = place.filters === filters ? place.page : 1;
  const asked = { page, limit: size, sortOrder: 'DESC', search: search.text, ...parameters };
  const query = useQuery({
    queryKey: [path, asked],
    queryFn: () => (size ? request<Row[]>(withQuery(path, asked)) : readAll<Row>(path, asked)),
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: true,
    enabled: !among,
  });
  const found = among?.(search.text);
  const { total = 0, totalItems = total } = query.data?.pagination ?? {};
  const count = found?.length ?? totalItems;
  return {
    search,
    rows: { ...query, data: found ? pageOf(found, page, size) : query.data?.data },
    page,
    pages: size ? Math.ceil(count / size) : 1,
    total: count,
    size,
    resize: setSize,
    turnTo: (next: number) => setPlace({ page: next, filters }),
  };
}

export type List = Omit<ReturnType<typeof useList>, 'rows' | 'search'>;

const pageOf = <Row>(rows: Row[], page: number, size: number) =>
  size ? rows.slice((page - 1) * size, page * size) : rows;

/** Every row of a list, in the largest pages that the server gives. */
async function readAll<Row>(path: string, parameters: Parameters) {
  const pageAt = (page: number) => request<Row[]>(withQuery(path, { ...parameters, page, limit: 100 }));
  const first = await pageAt(1);
  const rows = [...first.data];
  for (let page = 2; page <= (first.pagination?.totalPages ?? 1); page += 1) {
    rows.push(...(await pageAt(page)).data);
  }
  return { ...first, data: rows };
}

/** One record as the server has it now, for a form that changes it. */
export function useRecord<Row>(path: string, id: number | undefined) {
  return useQuery({
    queryKey: [path, 'one', id],
    queryFn: async () => (await request<Row>(`${path}/${id}`)).data,
    enabled: id !== undefined,
    gcTime: 0,
  });
}

/** Everything that was read from the addresses is read again where it shows. */
export const refresh = (...paths: string[]) =>
  Promise.all(paths.map(path => queryClient.invalidateQueries({ queryKey: [path] })));

interface ChangeOptions<Values, Saved> {
  change: (values: Values) => Promise<{ data: Saved }>;
  /** The addresses whose lists show the record. */
  refreshes: string[];
  done: string;
  doneNote?: string;
  onDone?: (saved: Saved) => void;
}

/** Stores something, says so, and lets every list show it. A refusal is told and changes nothing. */
export function useChange<Values, Saved = unknown>(options: ChangeOptions<Values, Saved>) {
  const { t } = useTexts();
  return useMutation({
    mutationFn: options.change,
    onSuccess: async ({ data }) => {
      toastService.success(options.done, options.doneNote);
      options.onDone?.(data);
      await refresh(...options.refreshes);
    },
    onError: error => toastService.error(t('common.error'), error.message),
  });
}
