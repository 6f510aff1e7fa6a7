import type {
  CreditAccount,
  getDebtTotals,
  listOpenCredits,
} from '../../../server/services/sales/creditAccounts.ts';
import type { listOpenRegisters } from '../../../server/services/terminals/openRegisters.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import type { Translate } from '../../shell/texts/translator.ts';

export type { CreditAccount };
export type DebtTotals = ResponseData<typeof getDebtTotals>;
export type CreditSale = ResponseData<typeof listOpenCredits>[number];
/** A terminal with an open register, which can take payments for debts. */
export type SettlementRegister = ResponseData<typeof listOpenRegisters>[number];

export const CREDIT_ACCOUNTS_PATH = '/credit-accounts';

/** Name of a client. Sales without a client have the id 0 or null; a deleted client keeps its id. */
export const creditClientName = (id: number | null, name: string | null, t: Translate) =>
  name ?? (id ? t('creditAccounts.unnamed', { id }) : t('posOrders.occasional'));
