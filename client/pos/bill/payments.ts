import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { newId } from '../../shell/records/newId.ts';
import type { Dictionary } from '../../shell/texts/translator.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { type Bill, isOnCredit } from './bill.ts';
import { sumOf } from './money.ts';
import type { Payment, PosTab, SplitPayment } from './posTab.ts';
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

/** How a bill is paid. */
export type PaymentMode =
  /** One method pays what is due. */
  | 'single'
  /** Typed rows pay it. They replace the payments that an open register holds for a saved sale. */
  | 'split'
  /** Nothing is due, and the payments that an open register holds for a saved sale move to the chosen method. */
  | 'reassigned';

/** Typed payments only apply while the bill has the rest for which they were typed (`setSplitPayments`). */
function paymentModeOf(bill: Bill): PaymentMode {
  const { splitPayments, splitTotal, rest, balance, changeablePayments } = bill;
  if (splitTotal !== rest || !canSplitPayment(bill)) return 'single';
  if (splitPayments.length > 1) return 'split';
  const isPaid = balance === 0 && changeablePayments.length > 0;
  return splitPayments.length === 1 && isPaid ? 'reassigned' : 'single';
}

/** Stores typed payments in the account of a bill, for its present rest. A single one just selects the method. */
export const setSplitPayments =
  ({ rest }: Bill, ...splitPayments: SplitPayment[]) =>
  (tab: PosTab): PosTab => ({ ...tab, splitPayments, splitTotal: rest, hasOldPayments: false });

/** Field that makes a payment row invalid. A row without an amount is valid. */
export function invalidFieldOf({ payment_method_id, amount }: SplitPayment, methods: Methods) {
  if (amount.trim() === '') return undefined;
  if (readAmount(amount) === undefined) return 'amount';
  return findMethod(methods, payment_method_id) ? undefined : 'method';
}

/** Payments of the typed rows. Rows without a method or an amount have none. */
export const paymentsOfRows = (rows: readonly SplitPayment[], methods: Methods): Payment[] =>
  rows.flatMap(({ payment_method_id, amount }) => {
    const method = findMethod(methods, payment_method_id);
    const typed = readAmount(amount);
    return method && typed ? [{ payment_method_id: method.payment_method_id, amount: typed }] : [];
  });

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

/**
 * Method that pays a bill. Undefined if its rows name none or several, after a payment that was to be divided; or if
 * another one than usual was chosen and the lines have changed since: the same customer may have added something, or the
 * next one may pay in cash.
 */
function confirmedMethod({ splitPayments, hasOldPayments }: Bill, methods: Methods) {
  const usual = mainMethod([], methods);
  if (splitPayments.length === 0) return usual;
  const chosen = new Set(splitPayments.flatMap(({ payment_method_id }) => payment_method_id ?? []));
  const method = chosen.size === 1 ? mainMethod(splitPayments, methods) : undefined;
  return hasOldPayments && method !== usual ? undefined : method;
}

export type Settlement = ReturnType<typeof settle>;

/** Cash received as typed, and the amount that was due then. */
export interface ReceivedCash {
  amount?: number | undefined;
  due: number;
}

/** Calculates the money to take and to return for a bill. */
export function settle(bill: Bill, methods: Methods, received?: ReceivedCash) {
  const { currency, total, balance, finalPayments, splitPayments } = bill;
  const mode = paymentModeOf(bill);
  const method = confirmedMethod(bill, methods);
  const due = Math.max(0, balance);
  const { fixed, adjustable } = collectPayments(bill, mode, methods, method);
  /** Total minus all payments; negative if they exceed it. */
  const unpaid = difference(total, sumOf([...fixed, ...adjustable]), currency);
  const kept = deductChange(adjustable, Math.max(0, -unpaid), methods);
  const takesCash = mode === 'single' && due > 0 && (!method || isCash(method));
  // Typed cash only counts while the amount due is still the one for which it was typed.
  const cash = takesCash && received?.due === due ? received.amount : undefined;

  const findProblem = (): keyof Dictionary['checkout'] | undefined => {
    if (methods.length === 0 && (due > 0 || mode !== 'single')) return 'noMethods';
    if (total <= 0) return 'nothingDue';
    if (difference(total, sumOf(finalPayments), currency) < 0) return 'counted';
    const hasInvalidRow = mode === 'split' && splitPayments.some(row => invalidFieldOf(row, methods));
    if (Number.isNaN(cash) || hasInvalidRow) return 'unfinished';
    const needsMethod = mode === 'reassigned' || (mode === 'single' && due > 0);
    if (needsMethod && !method) return 'chooseMethod';
    if (unpaid > 0) return 'short';
    return kept ? undefined : 'tooMuch';
  };
  const problem = findProblem();
  const change = cash === undefined ? -unpaid : difference(cash, due, currency);
  return {
    mode,
    /** Method for the amount that no other payment covers. Undefined if the cashier has to choose it again. */
    method,
    /** Amount due now, after the payments of the saved sale and of guests. */
    due,
    /** Part of the total that no payment covers. */
    missing: Math.max(0, unpaid),
    /** Cash received from the customer; undefined until it is typed. */
    cash,
    /** Change for the customer; 0 while the bill cannot be charged. */
    change: problem ? 0 : Math.max(0, change),
    /** All payments of the sale, as sent to the server. */
    payments: [...fixed, ...(kept ?? [])],
    /** Text key of the reason why the bill cannot be charged yet. */
    problem,
  };
}

/** Payments of a bill. The change is only taken from the adjustable ones. */
function collectPayments(
  bill: Bill,
  mode: PaymentMode,
  methods: Methods,
  method: SessionPaymentMethod | undefined,
): Record<'fixed' | 'adjustable', Payment[]> {
  const { rest, balance, finalPayments, changeablePayments, guestPayments, splitPayments } = bill;
  const payBy = (amount: number) => (method ? [{ payment_method_id: method.payment_method_id, amount }] : []);
  switch (mode) {
    case 'split':
      // The change for typed rows is not taken from what guests have paid before.
      return {
        fixed: [...finalPayments, ...guestPayments],
        adjustable: paymentsOfRows(splitPayments, methods),
      };
    case 'reassigned':
      return { fixed: finalPayments, adjustable: payBy(rest) };
    case 'single':
      return {
        fixed: finalPayments,
        adjustable: [...changeablePayments, ...guestPayments, ...payBy(Math.max(0, balance))],
      };
  }
}

/** True if a saved sale is fully paid, so that its changes can be saved without the checkout dialog. */
export const canSkipCheckout = (bill: Bill, methods: Methods) =>
  bill.restoreMovement !== undefined &&
  bill.balance === 0 &&
  !isOnCredit(bill) &&
  paymentModeOf(bill) === 'single' &&
  !settle(bill, methods).problem;

/** Cash amounts that a customer is likely to hand over: the exact total, and the total rounded up to notes. */
export function quickAmounts(total: number): number[] {
  const notes = [1000, 5000, 10_000].map(note => Math.ceil(total / note) * note);
  return [...new Set([total, ...notes])].filter(amount => amount > 0);
}
