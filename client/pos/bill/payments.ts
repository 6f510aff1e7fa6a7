import { isOpen, roundMoney } from '../../../shared/amounts.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { newId } from '../../shell/records/newId.ts';
import type { Dictionary } from '../../shell/texts/translator.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { type Bill, isOnCredit } from './bill.ts';
import { type Money, readsAsNothing, sumOf } from './money.ts';
import type { Payment, SplitPayment } from './posTab.ts';

type Methods = readonly SessionMethod[];

export const newSplitPayment = (payment_method_id?: number, amount = ''): SplitPayment => ({
  id: newId(),
  payment_method_id,
  amount,
});

export const findMethod = (methods: Methods, id: number | undefined) =>
  methods.find(method => method.payment_method_id === id);

export const isCash = (method: { payment_method_type: string | null } | undefined) =>
  method?.payment_method_type === 'CASH';

/** The first method that was chosen; until then cash, where the register takes it. */
export function mainMethod(chosen: readonly Partial<SplitPayment>[], methods: Methods) {
  const [first] = chosen.flatMap(row => findMethod(methods, row.payment_method_id) ?? []);
  return first ?? methods.find(isCash) ?? methods[0];
}

/** Persons pay their shares instead, and what a saved sale left open is paid at once. */
export const mayDivide = (bill: Bill) => bill.splitGuests.length === 0 && !isOnCredit(bill);

/** Whether the sum that is to be paid now has been divided. What was typed for another one has gone with it. */
export const isDivided = (bill: Bill) =>
  bill.splitPayments.length > 1 && bill.splitTotal === bill.rest && mayDivide(bill);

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
export function withoutChange(payments: readonly Payment[], total: number, methods: Methods) {
  let change = roundMoney(sumOf(payments) - total);
  const kept = payments.toReversed().map(({ payment_method_id, amount }) => {
    const takesCash = isCash(findMethod(methods, payment_method_id));
    const back = change > 0 && takesCash ? Math.min(change, amount) : 0;
    change = roundMoney(change - back);
    return { payment_method_id, amount: roundMoney(amount - back) };
  });
  return change > 0 ? undefined : kept.toReversed().filter(({ amount }) => amount > 0);
}

/** The rows with which somebody begins to divide a payment: what an open register holds, and the next one. */
export function firstRows({ free }: Bill, method?: SessionMethod): SplitPayment[] {
  const held = free.map(({ payment_method_id, amount }) =>
    newSplitPayment(payment_method_id, writeAmount(amount)),
  );
  return [...(held.length > 0 ? held : [newSplitPayment(method?.payment_method_id)]), newSplitPayment()];
}

/** A difference that nobody can see is nobody's to pay: it goes to the last payment. */
function closeGap(payments: Payment[], gap: number, money: Money): Payment[] {
  const last = payments.at(-1);
  if (!last || !readsAsNothing(gap, money)) return payments;
  return payments.with(-1, { ...last, amount: roundMoney(last.amount + gap) });
}

export type Settlement = ReturnType<typeof settle>;

/**
 * What is to be taken and given for a bill as it stands now. Cash was typed for what was due at that moment: for another
 * sum nobody has handed over anything yet.
 */
export function settle(bill: Bill, methods: Methods, money: Money, handed?: { text: string; due: number }) {
  const { total, rest, balance, final, free, splitGuests, splitPayments } = bill;
  const paid = [...free, ...splitGuests.flatMap(guest => guest.payments)];
  const due = Math.max(0, balance);
  const rows = isDivided(bill) ? splitPayments : [];
  const method = mainMethod(splitPayments, methods);
  const isAsked = paid.length === 0 || !readsAsNothing(due, money);
  const last = method && isAsked ? [{ payment_method_id: method.payment_method_id, amount: due }] : [];
  const typed = rows.length > 0 ? rows.flatMap(row => readRow(row, methods)) : [...paid, ...last];
  const given = closeGap(typed, roundMoney(rest - sumOf(typed)), money);
  const open = roundMoney(rest - sumOf(given));
  const payments = withoutChange(given, rest, methods);
  const takesCash = rows.length === 0 && due > 0 && isCash(method);
  const cash = takesCash && handed?.due === due ? handed.text : '';
  const received = cash.trim() ? readAmount(cash) : due;

  /** Why the bill cannot be charged yet. */
  const problemOf = (): keyof Dictionary['checkout'] | undefined => {
    if (methods.length === 0 && (due > 0 || rows.length > 0)) return 'noMethods';
    if (total <= 0) return 'nothingDue';
    if (isOpen(-rest)) return 'counted';
    if (rows.some(row => faultOf(row, methods))) return 'unfinished';
    if (isOpen(open)) return 'short';
    return payments ? undefined : 'tooMuch';
  };
  return {
    /** The one by which all is paid that nobody has paid otherwise. */
    method,
    /** Now: a saved sale has received money, and persons may have paid their shares. */
    due,
    missing: Math.max(0, open),
    /** What the customer hands over, as far as it was typed, and what that is; undefined if it is no amount. */
    cash,
    received,
    /** What he gets back. */
    change: Math.max(0, -open, roundMoney((received ?? due) - due)),
    /** What the server is told. */
    payments: [...final, ...(payments ?? [])],
    problem: problemOf(),
  };
}

/** Whether a saved sale is paid as it is, so that its changes are saved without another question. */
export const savesAtOnce = (bill: Bill, methods: Methods, money: Money) =>
  bill.restoreMovement !== undefined &&
  readsAsNothing(bill.balance, money) &&
  !isOnCredit(bill) &&
  !isDivided(bill) &&
  !settle(bill, methods, money).problem;

/** Notes that a customer is likely to hand over. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
