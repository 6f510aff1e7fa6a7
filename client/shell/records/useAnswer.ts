import { type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';

/** What the server has at an address. Whoever refreshes "/settings" has "/settings?company_id=1" read again, too. */
export const useAnswer = <Data, Shown = Data>(
  path: string,
  options?: Partial<UseQueryOptions<Data, Error, Shown>>,
) =>
  useQuery({
    queryKey: path.split('?'),
    queryFn: async () => (await request<Data>(path)).data,
    ...options,
  });
