import { roundMoney } from '../../../shared/amounts.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { mainMethod } from '../bill/payments.ts';

/** The server keeps a row for each payment method of a register. */
export interface RegisterMethod {
  register_id: number;
  register_code: string | null;
  register_name: string;
  payment_method_id: number;
  payment_method_name: string;
  payment_method_type: string | null;
}

/** A register as somebody opens it: one drawer, whatever it takes. */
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

/** What lies in a drawer is stored once: with its first method that takes cash, else with its first. */
export function openingOf({ methods }: CashSessionRow, base: number, opening_note: string) {
  const holder = mainMethod([], methods);
  return methods.map(method => ({
    register_id: method.register_id,
    payment_method_id: method.payment_method_id,
    opening_amount: method === holder ? base : 0,
    opening_note,
  }));
}

/** What was counted; NaN while it cannot be read, and so is whatever is calculated with it. */
type Counted = Pick<SessionMethod, 'opening_amount' | 'net_sales_amount'> & { counted: number };
export type CountedMethod = SessionMethod & Counted;

export function closingTotals(rows: readonly Counted[]): Counted {
  const sum = (name: keyof Counted) => roundMoney(rows.reduce((total, row) => total + row[name], 0));
  return {
    opening_amount: sum('opening_amount'),
    net_sales_amount: sum('net_sales_amount'),
    counted: sum('counted'),
  };
}

/** The columns of a closing, in their order. */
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

/** Without these nobody could close a register. */
export const isRequiredColumn = (column: CloseColumn) => column === 'name' || column === 'amount';

/** What this device shows of a closing; everything, where it keeps no choice that can be read. */
export function useVisibleColumns() {
  const [kept, show] = usePersistentState<unknown>('pos_cash_close_visible_columns', CLOSE_COLUMNS);
  const chosen = Array.isArray(kept) ? kept : CLOSE_COLUMNS;
  return [CLOSE_COLUMNS.filter(each => isRequiredColumn(each) || chosen.includes(each)), show] as const;
}
