import { type UseQueryOptions, type UseQueryResult, useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';

type Options<Data, Shown> = Omit<UseQueryOptions<Data, Error, Shown>, 'queryKey' | 'queryFn'>;

/** What the server tells at an address, once for all who ask. */
export const useReading = <Data, Shown = Data>(address: string, options?: Options<Data, Shown>) =>
  useQuery({ queryKey: [address], queryFn: async () => (await request<Data>(address)).data, ...options });

/** What it tells at this moment. */
export async function readNow<Data>(reading: UseQueryResult<Data>): Promise<Data> {
  const { data } = await reading.refetch({ throwOnError: true });
  return data as Data;
}
