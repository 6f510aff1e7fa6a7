import {
  matchesQueryRules,
  type QueryField,
  type QueryFields,
  type QueryRule,
} from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import { foldText } from '../../shell/values/foldText.ts';
import { isSettledCredit } from '../account/restoredSale.ts';
import { sumOf } from '../bill/money.ts';
import type { PosSale } from '../sale.ts';

/** Number of sales that are summarized and can be filtered. The server returns no more at once. */
export const MAX_NEWEST_SALES = 100;

export const cashierOf = ({ cashier }: PosSale) => cashier?.full_name || cashier?.username;

export const isCancelled = ({ status }: Pick<PosSale, 'status'>) => status === 'CANCELLED';

/**
 * How the sale screen reopens a saved sale. `collect` is for a partly paid sale on credit, to receive the rest. False
 * if the terminal is gone, and for a sale that was paid on account, which can no longer be changed.
 */
export function reopenModeOf(sale: PosSale): 'edit' | 'collect' | 'restore' | false {
  const { terminal, is_terminal_gone, payment_status, payments } = sale;
  if (!terminal || is_terminal_gone) return false;
  if (isCancelled(sale)) return 'restore';
  if (payment_status === 'PENDING') return payments.length > 0 ? 'collect' : 'edit';
  return isSettledCredit(sale) ? false : 'restore';
}

/** Fields by which the newest sales can be filtered. */
export function posOrderFilterFields(t: Translate): QueryFields<PosSale> {
  const field = (
    value: keyof Dictionary['posOrders']['fields'],
    read: QueryField<PosSale>['read'],
    type: QueryField<PosSale>['type'] = 'text',
  ) => ({ value, label: t(`posOrders.fields.${value}`), type, read });
  return [
    field('invoice_number', ({ invoice_number }) => invoice_number),
    field('client', ({ client }) => client?.name ?? t('posOrders.occasional')),
    field('cashier', cashierOf),
    field('terminal', ({ terminal }) => terminal?.terminal_name),
    field('location', ({ location }) => location?.name),
    field('payment_method', ({ payments }) => payments.map(({ paymentMethod }) => paymentMethod.name)),
    field('payment_status', ({ payment_status }) => t(paymentText(payment_status))),
    field('status', ({ status }) => t(`posOrders.statuses.${status}`)),
    field('total_amount', ({ total_amount }) => total_amount, 'money'),
    field('notes', ({ notes }) => notes),
  ];
}

export const isMethodRule = ({ field }: QueryRule) => field === 'payment_method';

/** Amount with which a filtered sale counts: if it was found by a payment method, only what was paid that way. */
export function countedAmountOf(
  sale: PosSale,
  rules: readonly QueryRule[],
  fields: QueryFields<PosSale>,
): number {
  const matches = (payments: PosSale['payments'], some: readonly QueryRule[]) =>
    matchesQueryRules({ ...sale, payments }, some, fields);
  if (matches([], rules)) return sale.total_amount;
  const methodRules = rules.filter(isMethodRule);
  return sumOf(sale.payments.filter(payment => methodRules.some(rule => matches([payment], [rule]))));
}

export const paymentText = (payment_status: PosSale['payment_status']) =>
  payment_status === 'PAID' ? 'posOrders.paid' : 'posOrders.pending';

/** Search among the sales on the device. It covers more fields than that of the server. */
export function isFound(sale: PosSale, search: string): boolean {
  const { invoice_number, location, terminal, client } = sale;
  const texts = [invoice_number, location?.name, terminal?.terminal_name, client?.name, cashierOf(sale)];
  return foldText(texts.join('\n')).includes(foldText(search));
}
