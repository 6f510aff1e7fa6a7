import { useReading } from '../../shell/records/useReading.ts';
import { ACCOUNTS, type CreditSale } from './records.ts';

/** All that a client has not paid yet, the oldest sale first. */
export const useOpenCredits = (clientId: number) =>
  useReading<CreditSale[]>([ACCOUNTS, 'open', clientId], `${ACCOUNTS}/open/${clientId}`);
