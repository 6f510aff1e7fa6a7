import { type QueryKey, type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';

type Options<Data, Shown> = Omit<UseQueryOptions<Data, Error, Shown>, 'queryKey' | 'queryFn'>;

/** What the server tells at an address. The key begins with the path whose changes have it read again. */
export const useReading = <Data, Shown = Data>(
  queryKey: QueryKey,
  address: string,
  options?: Options<Data, Shown>,
) => useQuery({ queryKey, queryFn: async () => (await request<Data>(address)).data, ...options });
