import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { newId } from '../../shell/records/newId.ts';
import type { Dictionary } from '../../shell/texts/translator.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { type Bill, isOnCredit } from './bill.ts';
import { sumOf } from './money.ts';
import type { Payment, SplitPayment } from './posTab.ts';
import { pendingGuests } from './splitGuests.ts';

type Methods = readonly SessionPaymentMethod[];

export const newSplitPayment = (payment_method_id?: number, amount = ''): SplitPayment => ({
  id: newId(),
  payment_method_id,
  amount,
});

type MethodKind = Pick<SessionPaymentMethod, 'payment_method_id'> & { payment_method_type: string | null };

export const findMethod = <Method extends MethodKind>(methods: readonly Method[], id: number | undefined) =>
  methods.find(method => method.payment_method_id === id);

export const isCash = (method: Pick<MethodKind, 'payment_method_type'> | undefined) =>
  method?.payment_method_type === 'CASH';

/** Sorts by name, since the order in the registers has no meaning for the cashier. */
export const sortMethods = <Method extends Pick<SessionPaymentMethod, 'payment_method_name'>>(
  methods: readonly Method[] = [],
) => methods.toSorted((a, b) => a.payment_method_name.localeCompare(b.payment_method_name));

/** First chosen method that the register takes. Without one: cash if it takes that, else its first method. */
export function mainMethod<Method extends MethodKind>(
  chosen: readonly Partial<SplitPayment>[],
  methods: readonly Method[],
) {
  const [first] = chosen.flatMap(row => findMethod(methods, row.payment_method_id) ?? []);
  return first ?? methods.find(isCash) ?? methods[0];
}

/**
 * False while guests still have to pay their shares, or if they have paid the whole bill, and for a sale on credit,
 * whose debt is paid with a single method.
 */
export const canSplitPayment = (bill: Bill) =>
  !isOnCredit(bill) &&
  (bill.splitGuests.length === 0 || (bill.balance > 0 && pendingGuests(bill, bill.currency).length === 0));

/** True if the payment is split among methods. Rows that were typed for another amount do not count. */
export const hasSplitPayment = (bill: Bill) =>
  bill.splitPayments.length > 1 && bill.splitTotal === bill.rest && canSplitPayment(bill);

/**
 * True if the payments that an open register holds for a saved sale move to the chosen method. While more is due, the
 * chosen method only pays the difference.
 */
export const isPaymentReassigned = (bill: Bill) =>
  bill.splitPayments.length === 1 &&
  bill.splitTotal === bill.rest &&
  bill.balance === 0 &&
  bill.changeablePayments.length > 0 &&
  canSplitPayment(bill);

/** Field that makes a payment row invalid. A row without an amount is valid. */
export function invalidFieldOf({ payment_method_id, amount }: SplitPayment, methods: Methods) {
  if (amount.trim() === '') return undefined;
  if (readAmount(amount) === undefined) return 'amount';
  return findMethod(methods, payment_method_id) ? undefined : 'method';
}

function paymentsOfRow({ payment_method_id, amount }: SplitPayment, methods: Methods): Payment[] {
  const method = findMethod(methods, payment_method_id);
  const typed = readAmount(amount);
  return method && typed ? [{ payment_method_id: method.payment_method_id, amount: typed }] : [];
}

/**
 * Payments less the change, which is taken from cash payments, the last one first. Undefined if more was paid without
 * cash than is owed, because that cannot be given back.
 */
export function deductChange(payments: readonly Payment[], change: number, methods: Methods) {
  let left = change;
  const kept = payments.toReversed().map(({ payment_method_id, amount }) => {
    const takesCash = isCash(findMethod(methods, payment_method_id));
    const back = takesCash ? Math.min(left, amount) : 0;
    left = roundMoney(left - back);
    return { payment_method_id, amount: roundMoney(amount - back) };
  });
  return left > 0 ? undefined : kept.toReversed().filter(({ amount }) => amount > 0);
}

/** First rows of a split payment: payments that an open register holds, or else `method`, and an empty row. */
export function initialPaymentRows(
  { changeablePayments }: Bill,
  method?: SessionPaymentMethod,
): SplitPayment[] {
  const held = changeablePayments.map(({ payment_method_id, amount }) =>
    newSplitPayment(payment_method_id, writeAmount(amount)),
  );
  return [...(held.length > 0 ? held : [newSplitPayment(method?.payment_method_id)]), newSplitPayment()];
}

export type Settlement = ReturnType<typeof settle>;

/** Cash received as typed, and the amount that was due then. */
export interface ReceivedCash {
  amount?: number | undefined;
  due: number;
}

/**
 * Calculates the money to take and to return for a bill. Typed cash only counts while the amount due is still the one
 * for which it was typed.
 */
export function settle(bill: Bill, methods: Methods, received?: ReceivedCash) {
  const { currency, total, rest, balance, finalPayments, changeablePayments, guestPayments, splitPayments } =
    bill;
  const due = Math.max(0, balance);
  const rows = hasSplitPayment(bill) ? splitPayments : [];
  const method = mainMethod(splitPayments, methods);
  const isMoved = isPaymentReassigned(bill);
  const last = method ? [{ payment_method_id: method.payment_method_id, amount: isMoved ? rest : due }] : [];
  const single = isMoved ? last : [...changeablePayments, ...guestPayments, ...last];
  const given = rows.length > 0 ? rows.flatMap(row => paymentsOfRow(row, methods)) : single;
  // The change for typed rows is not taken from what guests have paid before.
  const kept = rows.length > 0 ? [...finalPayments, ...guestPayments] : finalPayments;
  const open = difference(total, sumOf([...kept, ...given]), currency);
  const payments = deductChange(given, Math.max(0, -open), methods);
  const takesCash = rows.length === 0 && due > 0 && isCash(method);
  const cash = takesCash && received?.due === due ? received.amount : undefined;
  // An invalid amount (NaN) results in no change.
  const back = difference(cash ?? due, due, currency) || 0;

  /** Text key of the reason why the bill cannot be charged yet. */
  const problemOf = (): keyof Dictionary['checkout'] | undefined => {
    if (methods.length === 0 && (due > 0 || rows.length > 0 || isMoved)) return 'noMethods';
    if (total <= 0) return 'nothingDue';
    if (difference(total, sumOf(finalPayments), currency) < 0) return 'counted';
    if (Number.isNaN(cash) || rows.some(row => invalidFieldOf(row, methods))) return 'unfinished';
    if (open > 0) return 'short';
    return payments ? undefined : 'tooMuch';
  };
  return {
    /** Method for the amount that no other payment covers. */
    method,
    /** Amount due now, after the payments of the saved sale and of guests. */
    due,
    missing: Math.max(0, open),
    /** Cash received from the customer; undefined until it is typed. */
    cash,
    /** Received cash minus the amount due; negative if it is too little. */
    back,
    /** Change for the customer. */
    change: Math.max(0, -open, back),
    /** All payments of the sale, as sent to the server. */
    payments: [...kept, ...(payments ?? [])],
    problem: problemOf(),
  };
}

/** True if a saved sale is fully paid, so that its changes can be saved without the checkout dialog. */
export const canSkipCheckout = (bill: Bill, methods: Methods) =>
  bill.restoreMovement !== undefined &&
  bill.balance === 0 &&
  !isOnCredit(bill) &&
  !hasSplitPayment(bill) &&
  !isPaymentReassigned(bill) &&
  !settle(bill, methods).problem;

/** Cash amounts that a customer is likely to hand over: the exact total, and the total rounded up to notes. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
