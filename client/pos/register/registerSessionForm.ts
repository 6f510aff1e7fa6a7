import { roundMoney } from '../../../shared/amounts.ts';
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

/** Amount in a field, and its sign beside it, which phones change with a button: their keypad has no minus. */
export interface Count {
  typed: number;
  isNegated: boolean;
}
export type CountedMethod = SessionPaymentMethod & Counted & Count;

/** Counted amount of a payment method. Until the cashier types one, it is the received amount. */
export function countedMethodOf(method: SessionPaymentMethod, count: Partial<Count> = {}): CountedMethod {
  const { typed = method.net_sales_amount, isNegated = false } = count;
  return { ...method, typed, isNegated, counted: isNegated ? 0 - typed : typed };
}

/** An amount that was typed with a minus loses it, instead of getting a second one. */
export const changeSign = ({ typed, isNegated }: Count): Partial<Count> =>
  typed < 0 ? { typed: 0 - typed } : { isNegated: !isNegated };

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
