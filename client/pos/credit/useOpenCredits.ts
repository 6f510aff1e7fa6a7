import { useQuery } from '@tanstack/react-query';
import { request } from '../../shell/session/api.ts';
import { ACCOUNTS, type CreditSale } from './records.ts';

/** All that a client has not paid yet, the oldest sale first. */
export const useOpenCredits = (clientId: number) =>
  useQuery({
    queryKey: [ACCOUNTS, 'open', clientId],
    queryFn: async () => (await request<CreditSale[]>(`${ACCOUNTS}/open/${clientId}`)).data,
    refetchOnWindowFocus: true,
  });
