import { readAmount, roundMoney } from '../../../shared/amounts.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { mainMethod } from '../bill/payments.ts';

/** Row of the server's list of registers, which has one for each payment method of a register. */
export interface RegisterMethod {
  register_id: number;
  register_code: string | null;
  register_name: string;
  payment_method_id: number;
  payment_method_name: string;
  payment_method_type: string | null;
}

/** Register with all its payment methods. It is opened as one drawer with one amount. */
export type CashSessionRow = ReturnType<typeof groupRegistersForOpening>[number];

export function groupRegistersForOpening(rows: readonly RegisterMethod[]) {
  const registers = Map.groupBy(rows, row => row.register_code?.trim() || row.register_name);
  return [...registers].map(([key, methods]) => ({
    key,
    name: methods[0]?.register_name ?? key,
    methodsLabel: methods.map(method => method.payment_method_name).join(', '),
    methods,
  }));
}

/** Methods of a register for the opening request. The amount goes to the first cash method, else to the first one. */
export function openingMethodsOf({ methods }: CashSessionRow, base: number, opening_note: string) {
  const holder = mainMethod([], methods);
  return methods.map(method => ({
    register_id: method.register_id,
    payment_method_id: method.payment_method_id,
    opening_amount: method === holder ? base : 0,
    opening_note,
  }));
}

/** `counted` is NaN while the typed amount is invalid, and so are totals that include it. */
type Counted = Pick<SessionPaymentMethod, 'opening_amount' | 'net_sales_amount'> & { counted: number };

export type CountedMethod = SessionPaymentMethod & Counted;

/**
 * Text of an amount after the button has changed its sign: the keypad of a phone has no minus. Where there is no amount
 * yet, the minus belongs to the one that is typed next.
 */
export function changeSign(text: string): string {
  if (text.startsWith('-')) return text.slice(1);
  return text === '' || readAmount(text) === 0 ? '-' : `-${text}`;
}

export function closingTotals(rows: readonly Counted[]): Counted {
  const sum = (name: keyof Counted) => roundMoney(rows.reduce((total, row) => total + row[name], 0));
  return {
    opening_amount: sum('opening_amount'),
    net_sales_amount: sum('net_sales_amount'),
    counted: sum('counted'),
  };
}

/** Columns of the closing table, in their order. */
export const CLOSE_COLUMNS = [
  'name',
  'methodsLabel',
  'baseAmount',
  'soldAmount',
  'amount',
  'difference',
  'note',
] as const;
export type CloseColumn = (typeof CLOSE_COLUMNS)[number];

/** True for columns that cannot be hidden, because a register cannot be closed without them. */
export const isRequiredColumn = (column: CloseColumn) => column === 'name' || column === 'amount';

/** Columns of the closing table chosen on this device; all of them if no valid choice is stored. */
export function useVisibleColumns() {
  const [kept, show] = usePersistentState<unknown>('pos_cash_close_visible_columns', CLOSE_COLUMNS);
  const chosen = Array.isArray(kept) ? kept : CLOSE_COLUMNS;
  return [CLOSE_COLUMNS.filter(each => isRequiredColumn(each) || chosen.includes(each)), show] as const;
}
