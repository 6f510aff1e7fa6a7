import type {
  CreditAccount,
  getDebtTotals,
  listOpenCredits,
} from '../../../server/services/sales/creditAccounts.ts';
import type { listOpenRegisters } from '../../../server/services/terminals/openRegisters.ts';
import type { Answer } from '../../shell/records/served.ts';
import type { Translate } from '../../shell/texts/translator.ts';

export type { CreditAccount };
export type Debts = Answer<typeof getDebtTotals>;
export type CreditSale = Answer<typeof listOpenCredits>[number];
export type OpenRegister = Answer<typeof listOpenRegisters>[number];

export const ACCOUNTS = '/credit-accounts';

/** Who gave no name has the client 0, or none; one that was deleted keeps its number. */
export const creditClientName = (id: number | null, name: string | null, t: Translate) =>
  name ?? (id ? t('creditAccounts.unnamed', { id }) : t('posOrders.occasional'));
