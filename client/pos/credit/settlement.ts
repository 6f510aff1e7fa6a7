import { isOpen, roundMoney } from '../../../server/utils/amounts.ts';
import { newId } from '../../shell/records/newId.ts';
import { currentSession } from '../../shell/session/session.ts';
import { apiConfig } from '../../shell/start/device.ts';
import { readStored, store } from '../../shell/storage.ts';
import type { SaleRequest } from '../sendSale.ts';
import type { CreditSale } from './records.ts';

/** What a payment on account is for. */
export interface SettleTarget {
  clientId: number;
  client: string;
  /** As they were when somebody began to pay. */
  sales: readonly CreditSale[];
  /** None when it is for all that the client owes. */
  invoice?: string;
}

/** The money of a payment that one sale takes. Under its `request_id` the server stores it once. */
interface Part {
  invoice: string;
  amount: number;
  request: SaleRequest;
}

export interface Payment {
  target: SettleTarget;
  total: number;
  /** How much of it the server has confirmed. */
  stored: number;
  /** What it has not, in its order. */
  left: readonly Part[];
  /** Whether the first of these may be stored all the same, because its answer was lost. */
  isLost: boolean;
  begunAt: number;
}

export const balanceOf = (sales: readonly CreditSale[]) =>
  roundMoney(sales.reduce((sum, { balance }) => sum + balance, 0));

export function begin(target: SettleTarget, total: number, left: readonly Part[]): Payment {
  return { target, total, left, stored: 0, isLost: false, begunAt: Date.now() };
}

/** Divides a payment over the sales in their order: each is paid before the next one gets anything. */
export function divide(total: number, sales: readonly CreditSale[], terminal_id: number, how: object) {
  let left = roundMoney(total);
  return sales.flatMap(({ sale_id, invoice_number: invoice, balance }) => {
    const amount = Math.min(left, balance);
    left = roundMoney(left - amount);
    const body = { request_id: newId(), terminal_id, payments: [{ ...how, amount }] };
    const request = { path: `/pos-cash/sales/${sale_id}/settle`, method: 'POST', body } as const;
    return isOpen(amount) ? { invoice, amount, request } : [];
  });
}

/** What is open now of the sales that a payment is for. */
export function stillOpen({ sales }: SettleTarget, open: readonly CreditSale[] = []) {
  const ids = new Set(sales.map(({ sale_id }) => sale_id));
  return open.filter(({ sale_id }) => ids.has(sale_id));
}

/** What the debt tells of a payment: what is stored of it, what nobody knows, and what somebody else has taken. */
export function readStanding({ target, stored, left, isLost }: Payment, balance: number) {
  const fallen = roundMoney(balanceOf(target.sales) - balance);
  const [lost] = isLost ? left : [];
  const withLost = roundMoney(stored + (lost?.amount ?? 0));
  return withLost <= fallen
    ? { stored: withLost, taken: roundMoney(fallen - withLost) }
    : { stored, taken: roundMoney(fallen - stored), unknown: lost };
}

/** For so long the server knows a request again. */
const MEMORY = 30 * 86_400_000;

const keyOf = ({ clientId }: SettleTarget) =>
  ['credit-payment', apiConfig.apiBaseUrl, currentSession()?.user.company_id, clientId].join(':');

/** The device keeps a payment for as long as its answer is unknown. False when it has no room. */
export const keep = (payment: Payment) =>
  store(keyOf(payment.target), payment.isLost ? JSON.stringify(payment) : null);

/** The payment of a client whose answer was lost, also before the page was loaded; without one, all that is owed. */
export function takeUp(target: SettleTarget): Payment {
  const lost: Payment | null = JSON.parse(readStored(keyOf(target)) ?? 'null');
  return lost && Date.now() - lost.begunAt < MEMORY ? lost : begin(target, balanceOf(target.sales), []);
}
