import { queryClient } from '../../shell/queryClient.ts';
import type { CreditAccount } from './debts.ts';

const LAST_DEBTOR = 'lastDebtor';
// Longer than other queries: opening a register takes its time.
queryClient.setQueryDefaults([LAST_DEBTOR], { gcTime: Infinity });

/** The client who was selected in a history entry, so that Back finds the same one after a register was opened. */
export const readLastDebtor = (historyKey: string) =>
  queryClient.getQueryData<CreditAccount | null>([LAST_DEBTOR, historyKey]) ?? undefined;

/** `null` for a client who owes nothing: Back then selects the first debtor. */
export const storeLastDebtor = (historyKey: string, account: CreditAccount | null) =>
  queryClient.setQueryData([LAST_DEBTOR, historyKey], account);
