import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { newId } from '../../shell/records/newId.ts';
import type { Dictionary } from '../../shell/texts/translator.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { type Bill, isOnCredit } from './bill.ts';
import { sumOf } from './money.ts';
import type { Payment, SplitPayment } from './posTab.ts';

type Methods = readonly SessionMethod[];

export const newSplitPayment = (payment_method_id?: number, amount = ''): SplitPayment => ({
  id: newId(),
  payment_method_id,
  amount,
});

type Kind = Pick<SessionMethod, 'payment_method_id'> & { payment_method_type: string | null };

export const findMethod = <Method extends Kind>(methods: readonly Method[], id: number | undefined) =>
  methods.find(method => method.payment_method_id === id);

export const isCash = (method: Pick<Kind, 'payment_method_type'> | undefined) =>
  method?.payment_method_type === 'CASH';

/** The order in which the methods are offered, whatever that of their registers is. */
export const sortMethods = <Method extends Pick<SessionMethod, 'payment_method_name'>>(
  methods: readonly Method[] = [],
) => methods.toSorted((a, b) => a.payment_method_name.localeCompare(b.payment_method_name));

/** The first method that was chosen; until then cash, where the register takes it. */
export function mainMethod<Method extends Kind>(
  chosen: readonly Partial<SplitPayment>[],
  methods: readonly Method[],
) {
  const [first] = chosen.flatMap(row => findMethod(methods, row.payment_method_id) ?? []);
  return first ?? methods.find(isCash) ?? methods[0];
}

/** Persons pay their shares instead, and what a saved sale left open is paid at once. */
export const mayDivide = (bill: Bill) => bill.splitGuests.length === 0 && !isOnCredit(bill);

/** Whether the sum that is to be paid now has been divided. What was typed for another one has gone with it. */
export const isDivided = (bill: Bill) =>
  bill.splitPayments.length > 1 && bill.splitTotal === bill.rest && mayDivide(bill);

/**
 * Whether the money that an open register holds for a saved sale moves to the chosen method. While more is due, that method
 * only pays the difference.
 */
export const isReassigned = (bill: Bill) =>
  bill.splitPayments.length === 1 &&
  bill.splitTotal === bill.rest &&
  bill.balance === 0 &&
  bill.free.length > 0 &&
  mayDivide(bill);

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
export function withoutChange(payments: readonly Payment[], change: number, methods: Methods) {
  let left = change;
  const kept = payments.toReversed().map(({ payment_method_id, amount }) => {
    const takesCash = isCash(findMethod(methods, payment_method_id));
    const back = takesCash ? Math.min(left, amount) : 0;
    left = roundMoney(left - back);
    return { payment_method_id, amount: roundMoney(amount - back) };
  });
  return left > 0 ? undefined : kept.toReversed().filter(({ amount }) => amount > 0);
}

/** The rows with which somebody begins to divide a payment: what an open register holds, and the next one. */
export function firstRows({ free }: Bill, method?: SessionMethod): SplitPayment[] {
  const held = free.map(({ payment_method_id, amount }) =>
    newSplitPayment(payment_method_id, writeAmount(amount)),
  );
  return [...(held.length > 0 ? held : [newSplitPayment(method?.payment_method_id)]), newSplitPayment()];
}

export type Settlement = ReturnType<typeof settle>;

/** The cash that somebody has typed, and for which sum. */
export interface Handed {
  amount?: number | undefined;
  due: number;
}

/**
 * What is to be taken and given for a bill as it stands now. Cash was typed for what was due at that moment: for another
 * sum nobody has handed over anything yet.
 */
export function settle(bill: Bill, methods: Methods, handed?: Handed) {
  const { currency, total, rest, balance, final, free, splitGuests, splitPayments } = bill;
  const paid = [...free, ...splitGuests.flatMap(guest => guest.payments)];
  const due = Math.max(0, balance);
  const rows = isDivided(bill) ? splitPayments : [];
  const method = mainMethod(splitPayments, methods);
  const isMoved = isReassigned(bill);
  const last = method ? [{ payment_method_id: method.payment_method_id, amount: isMoved ? rest : due }] : [];
  const single = isMoved ? last : [...paid, ...last];
  const given = rows.length > 0 ? rows.flatMap(row => readRow(row, methods)) : single;
  const open = difference(total, sumOf([...final, ...given]), currency);
  const payments = withoutChange(given, Math.max(0, -open), methods);
  const takesCash = rows.length === 0 && due > 0 && isCash(method);
  const cash = takesCash && handed?.due === due ? handed.amount : undefined;
  // What cannot be read gives nothing back.
  const back = difference(cash ?? due, due, currency) || 0;

  /** Why the bill cannot be charged yet. */
  const problemOf = (): keyof Dictionary['checkout'] | undefined => {
    if (methods.length === 0 && (due > 0 || rows.length > 0 || isMoved)) return 'noMethods';
    if (total <= 0) return 'nothingDue';
    if (rest < 0) return 'counted';
    if (Number.isNaN(cash) || rows.some(row => faultOf(row, methods))) return 'unfinished';
    if (open > 0) return 'short';
    return payments ? undefined : 'tooMuch';
  };
  return {
    /** The one by which all is paid that nobody has paid otherwise. */
    method,
    /** Now: a saved sale has received money, and persons may have paid their shares. */
    due,
    missing: Math.max(0, open),
    /** What the customer hands over, as far as somebody has typed it. */
    cash,
    /** By how much it is more than what is due, or less. */
    back,
    /** What he gets back. */
    change: Math.max(0, -open, back),
    /** What the server is told. */
    payments: [...final, ...(payments ?? [])],
    problem: problemOf(),
  };
}

/** Whether a saved sale is paid as it is, so that its changes are saved without another question. */
export const savesAtOnce = (bill: Bill, methods: Methods) =>
  bill.restoreMovement !== undefined &&
  bill.balance === 0 &&
  !isOnCredit(bill) &&
  !isDivided(bill) &&
  !isReassigned(bill) &&
  !settle(bill, methods).problem;

/** Notes that a customer is likely to hand over. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
