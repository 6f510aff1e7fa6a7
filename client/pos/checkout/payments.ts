import { roundMoney } from '../../../server/utils/amounts.ts';
import { readAmount } from '../../shell/values/amounts.ts';
import { newId } from '../account/newId.ts';
import type { PosTab } from '../account/posTab.ts';
import { orderTotal } from '../cart/cart.ts';
import type { SessionMethod } from '../register/register.ts';

/** One row of a divided payment, as it is typed. A single one only says by which method the bill is paid. */
export interface SplitPayment {
  id: string;
  /** None until somebody has chosen one. */
  payment_method_id: number | undefined;
  amount: string;
}

export interface Payment {
  payment_method_id: number;
  amount: number;
}

type Methods = readonly SessionMethod[];

export const newSplitPayment = (payment_method_id?: number): SplitPayment => ({
  id: newId(),
  payment_method_id,
  amount: '',
});

export const sumOf = (payments: readonly Payment[]) =>
  roundMoney(payments.reduce((sum, { amount }) => sum + amount, 0));

/** The rounding of the parts can cost a cent, which nobody is asked for. */
export const isOpen = (balance: number) => balance > 0.01;

export const findMethod = (methods: Methods, id: number | undefined) =>
  methods.find(method => method.payment_method_id === id);

export const isCash = (method: { payment_method_type: string | null } | undefined) =>
  method?.payment_method_type === 'CASH';

/** The first method that was chosen; until then cash, where the register takes it. */
export function mainMethod(
  chosen: readonly Pick<SplitPayment, 'payment_method_id'>[],
  methods: Methods,
): SessionMethod | undefined {
  const [first] = chosen.flatMap(row => findMethod(methods, row.payment_method_id) ?? []);
  return first ?? methods.find(isCash) ?? methods[0];
}

/** Persons pay their shares instead, and what a saved sale left open is paid at once. */
export const mayDivide = ({ splitGuests, restoreMovement }: PosTab) =>
  splitGuests.length === 0 && restoreMovement?.payment_status !== 'PENDING';

export const isDivided = (tab: PosTab) => tab.splitPayments.length > 1 && mayDivide(tab);

/** What keeps a row from counting. An empty one lacks nothing. */
export function faultOf({ payment_method_id, amount }: SplitPayment, methods: Methods) {
  if (amount.trim() === '') return undefined;
  if (readAmount(amount) === undefined) return 'amount';
  return findMethod(methods, payment_method_id) ? undefined : 'method';
}

function readRow({ payment_method_id, amount }: SplitPayment, methods: Methods): Payment[] {
  const method = findMethod(methods, payment_method_id);
  const typed = readAmount(amount);
  return method && typed ? [{ payment_method_id: method.payment_method_id, amount: typed }] : [];
}

/**
 * What stays in the drawers: change is given back from the cash, the last payment first. Undefined when more was
 * paid without cash than is owed, for that cannot be given back.
 */
export function withoutChange(
  payments: readonly Payment[],
  total: number,
  methods: Methods,
): Payment[] | undefined {
  let change = roundMoney(sumOf(payments) - total);
  const kept = payments.toReversed().map(({ payment_method_id, amount }) => {
    const takesCash = isCash(findMethod(methods, payment_method_id));
    const back = change > 0 && takesCash ? Math.min(change, amount) : 0;
    change = roundMoney(change - back);
    return { payment_method_id, amount: roundMoney(amount - back) };
  });
  return change > 0 ? undefined : kept.toReversed().filter(({ amount }) => amount > 0);
}

/** How a bill stands against what is paid for it. */
export interface Settlement {
  /** What is to be taken now: persons may have paid their shares already. */
  due: number;
  missing: number;
  change: number;
  /** What the server is told. */
  payments: Payment[];
  /** Why the bill cannot be charged yet. */
  problem: 'noMethods' | 'nothingDue' | 'unfinished' | 'short' | 'tooMuch' | undefined;
}

export function settle(tab: PosTab, methods: Methods): Settlement {
  const total = orderTotal(tab);
  const shares = tab.splitGuests.flatMap(guest => guest.payments);
  const due = Math.max(0, roundMoney(total - sumOf(shares)));
  const rows = isDivided(tab) ? tab.splitPayments : [];
  const method = mainMethod(tab.splitPayments, methods);
  const rest = method ? [{ payment_method_id: method.payment_method_id, amount: due }] : [];
  const given = rows.length > 0 ? rows.flatMap(row => readRow(row, methods)) : [...shares, ...rest];
  const open = roundMoney(total - sumOf(given));
  const payments = withoutChange(given, total, methods);

  const problemOf = () => {
    if (methods.length === 0) return 'noMethods';
    if (total <= 0) return 'nothingDue';
    if (rows.some(row => faultOf(row, methods))) return 'unfinished';
    if (isOpen(open)) return 'short';
    return payments ? undefined : 'tooMuch';
  };
  return {
    due,
    missing: Math.max(0, open),
    change: Math.max(0, -open),
    payments: payments ?? [],
    problem: problemOf(),
  };
}

/** What the customer hands over for all that is due; only cash can be more. Undefined while it cannot be read. */
export function handedOver(tab: PosTab, methods: Methods, due: number, received: string): number | undefined {
  const takesCash = isCash(mainMethod(tab.splitPayments, methods)) && !isDivided(tab);
  return takesCash && received.trim() ? readAmount(received) : due;
}

/** Notes that a customer is likely to hand over. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
