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

interface ListOptions extends Parameters {
  sortBy: string;
  limit?: number;
}

/** A page of records, the newest first, which follows the search. */
export function useList<Row>(path: string, options: ListOptions) {
  const search = useSearchField();
  const filters = JSON.stringify([search.text, options]);
  const [place, setPlace] = useState({ page: 1, filters });
  // Another search begins on its first page.
  const page = place.filters === filters ? place.page : 1;
  const parameters = { page, limit: 5, sortOrder: 'DESC', search: search.text, ...options };
  const query = useQuery({
    queryKey: [path, parameters],
    queryFn: () => request<Row[]>(withQuery(path, parameters)),
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: true,
  });
  const { totalPages = 1, total = 0, totalItems = total } = query.data?.pagination ?? {};
  return {
    search,
    rows: { ...query, data: query.data?.data },
    page,
    pages: totalPages,
    total: totalItems,
    turnTo: (next: number) => setPlace({ page: next, filters }),
  };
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
  onDone?: (saved: Saved) => void;
}

/** Stores something, says so, and lets every list show it. A refusal is told and changes nothing. */
export function useChange<Values, Saved = unknown>(options: ChangeOptions<Values, Saved>) {
  const { t } = useTexts();
  return useMutation({
    mutationFn: options.change,
    onSuccess: async ({ data }) => {
      toastService.success(options.done);
      options.onDone?.(data);
      await refresh(...options.refreshes);
    },
    onError: error => toastService.error(t('common.error'), error.message),
  });
}
