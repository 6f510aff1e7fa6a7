import { type QueryKey, type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { request } from '../shell/session/api.ts';

type Options<Data> = Omit<UseQueryOptions<Data>, 'queryKey' | 'queryFn'>;

/** What the server tells at an address. The key begins with the path whose changes have it read again. */
export const useReading = <Data>(queryKey: QueryKey, address: string, options?: Options<Data>) =>
  useQuery({ queryKey, queryFn: async () => (await request<Data>(address)).data, ...options });
