import { type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';
import type { QueryState } from './lists.ts';

type Options<Data> = Required<Pick<UseQueryOptions<Data>, 'queryKey' | 'queryFn'>> & { enabled?: boolean };

/**
 * Snapshot of the data on which the user decides in a dialog. It is read when the dialog opens, and never changes while
 * she reads it. The request sends the amounts that it shows, and the server refuses it if they are outdated. Passed to
 * `useOutboxMutation`, the snapshot is then taken again.
 */
export const useSnapshot = <Data>({ queryKey, ...options }: Options<Data>): QueryState<Data> =>
  useQuery({ queryKey: ['snapshot', ...queryKey], ...options, staleTime: 'static', gcTime: 0 });

/** Snapshot of the data at an address of the API. */
export const useApiSnapshot = <Data>(address: string) =>
  useSnapshot<Data>({ queryKey: [address], queryFn: async () => (await request<Data>(address)).data });
