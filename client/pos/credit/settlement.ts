import { roundMoney } from '../../../server/utils/amounts.ts';
import type { CreditSale } from './records.ts';

/** What a payment on account is for. */
export interface SettleTarget {
  clientId: number;
  client: string;
  /** As they were when somebody began to pay. */
  sales: readonly CreditSale[];
  /** The only sale that is paid; none when the payment is for all that the client owes. */
  invoice?: string;
}

export const balanceOf = (sales: readonly CreditSale[]) =>
  roundMoney(sales.reduce((sum, { balance }) => sum + balance, 0));
