import { type UseQueryOptions, type UseQueryResult, useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';

type Options<Data, Shown> = Omit<UseQueryOptions<Data, Error, Shown>, 'queryKey' | 'queryFn'>;

/** Query for the data at an address of the API, shared by all components that use it. */
export const useApiQuery = <Data, Shown = Data>(address: string, options?: Options<Data, Shown>) =>
  useQuery({ queryKey: [address], queryFn: async () => (await request<Data>(address)).data, ...options });

/** Reads the data again and returns it. Throws if that fails. */
export async function refetchData<Data>(reading: UseQueryResult<Data>): Promise<Data> {
  const { data } = await reading.refetch({ throwOnError: true });
  return data as Data;
}
