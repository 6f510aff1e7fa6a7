import { expect, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/records.ts';
import type { SessionMethod } from '../../client/operations/openRegister.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import {
  mainMethod,
  newSplitPayment,
  quickAmounts,
  settle as settleIn,
  withoutChange,
} from '../../client/pos/bill/payments.ts';
import { createPosTab, type PosTab, type Received, type SplitGuest } from '../../client/pos/bill/posTab.ts';
import {
  addGuestPayment,
  guestBalance,
  markPendingGuestsPaid,
  newGuest,
  pendingGuests,
  removeSplitGuest,
  splitLineAmongGuests,
} from '../../client/pos/bill/splitGuests.ts';
import { formatMoney } from '../../client/shell/values/formatting.ts';

const [CARD, CASH, LOST] = [1, 2, 9];
const methods = [
  { payment_method_id: CARD, payment_method_type: 'CARD' },
  { payment_method_id: CASH, payment_method_type: 'CASH' },
] as SessionMethod[];
const pay = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
const typed = (payment_method_id: number | undefined, amount = '') => ({
  ...newSplitPayment(payment_method_id),
  amount,
});

const moneyIn = (currency: string) => (amount: number) => formatMoney(amount, currency);
const settle = (tab: PosTab, offered = methods, currency = 'USD') =>
  settleIn(tab, offered, moneyIn(currency));

const pizza = newLine({ product_id: 1, name: 'Pizza', selling_price: 9200 } as ProductChoice);
const aBill = (more: Partial<PosTab> = {}): PosTab => ({
  ...createPosTab('Mesa 1'),
  cartItems: [pizza],
  ...more,
});
const ana = newGuest('Ana', 5000);
const luis = newGuest('Luis', 4200);

test.each([
  { payments: [pay(CASH, 10_000)], kept: [pay(CASH, 9200)] },
  { payments: [pay(CASH, 5000), pay(CARD, 5000)], kept: [pay(CASH, 4200), pay(CARD, 5000)] },
  { payments: [pay(CASH, 5000), pay(CASH, 9000)], kept: [pay(CASH, 5000), pay(CASH, 4200)] },
  { payments: [pay(CASH, 9200), pay(CASH, 5000)], kept: [pay(CASH, 9200)] },
  { payments: [pay(CARD, 10_000)], kept: undefined },
])('of $payments for 9200, $kept stays in the drawers', ({ payments, kept }) => {
  expect(withoutChange(payments, 9200, methods)).toEqual(kept);
});

test.each([
  { by: 'no choice of theirs', rows: [], payments: [pay(CASH, 9200)] },
  { by: 'one method', rows: [typed(CARD, '100')], payments: [pay(CARD, 9200)] },
  { by: 'a method that the register has lost', rows: [typed(LOST)], payments: [pay(CASH, 9200)] },
  {
    by: 'two methods, with change',
    rows: [typed(CASH, '5.000'), typed(CARD, '5,000')],
    payments: [pay(CASH, 4200), pay(CARD, 5000)],
  },
  { by: 'all but a cent', rows: [typed(CARD, '9199,99'), typed(CASH)], payments: [pay(CARD, 9199.99)] },
])('a bill of 9200 that is paid by $by sends $payments', ({ rows, payments }) => {
  expect(settle(aBill({ splitPayments: rows }))).toMatchObject({ payments, problem: undefined });
});

test.each([
  { by: 'too little', second: typed(CASH, '199,98'), problem: 'short' },
  { by: 'too much without cash', second: typed(CARD, '500'), problem: 'tooMuch' },
  { by: 'a word', second: typed(CASH, 'cien'), problem: 'unfinished' },
  { by: 'no method', second: typed(undefined, '200'), problem: 'unfinished' },
  { by: 'a lost method', second: typed(LOST, '200'), problem: 'unfinished' },
])('a bill of 9200 is not charged while 9000 by card stand beside $by', ({ second, problem }) => {
  expect(settle(aBill({ splitPayments: [typed(CARD, '9.000'), second] })).problem).toBe(problem);
});

test.each([
  { case: 'nobody has paid', guests: [ana, luis], payments: [pay(CARD, 9200)] },
  {
    case: 'one has paid a part',
    guests: [addGuestPayment(ana, CASH, 2000), luis],
    payments: [pay(CASH, 2000), pay(CARD, 7200)],
  },
  {
    case: 'both have paid',
    guests: markPendingGuestsPaid([ana, luis], CASH),
    payments: [pay(CASH, 5000), pay(CASH, 4200)],
  },
  {
    case: 'both have paid more than the bill says now',
    guests: markPendingGuestsPaid([ana, newGuest('Luis', 6000)], CASH),
    payments: [pay(CASH, 5000), pay(CASH, 4200)],
  },
])('when $case, persons and the rest by card send $payments', ({ guests, payments }) => {
  const bill = aBill({ splitGuests: guests, splitPayments: [typed(CARD), typed(CASH, '1')] });
  expect(settle(bill)).toMatchObject({ payments, problem: undefined });
});

test('what a saved sale left open is paid at once, and a bill of nothing is never charged', () => {
  const restoreMovement = {
    sale_id: 7,
    invoice_number: 'F-7',
    payment_status: 'PENDING',
  } as const;
  const rows = [typed(CARD, '10'), typed(CASH, '10')];
  expect(settle(aBill({ restoreMovement, splitPayments: rows })).payments).toEqual([pay(CARD, 9200)]);
  expect(settle(aBill({ cartItems: [] })).problem).toBe('nothingDue');
  expect(settle(aBill(), []).problem).toBe('noMethods');
});

test.each([
  { currency: 'COP', total: 9200.4, payments: [pay(CASH, 200), pay(CARD, 9000.4)], problem: undefined },
  { currency: 'COP', total: 9199.6, payments: [pay(CASH, 200), pay(CARD, 8999.6)], problem: undefined },
  { currency: 'COP', total: 9200.5, payments: [pay(CASH, 200), pay(CARD, 9000)], problem: 'short' },
  { currency: 'USD', total: 9200.4, payments: [pay(CASH, 200), pay(CARD, 9000)], problem: 'short' },
])('a bill of $total $currency that reads as paid with 9200 sends $payments', bill => {
  const { currency, total, ...outcome } = bill;
  const rows = [typed(CASH, '200'), typed(CARD, '9.000')];
  const account = aBill({ cartItems: [{ ...pizza, unit_price: total }], splitPayments: rows });
  expect(settle(account, methods, currency)).toMatchObject(outcome);
});

const counted = { ...pay(CARD, 5000), name: 'Tarjeta', is_counted: true };
const atHand = { ...pay(CARD, 4000), name: 'Tarjeta', is_counted: false };
test.each<{
  received: Received[];
  rows?: PosTab['splitPayments'];
  due: number;
  payments?: object[];
  problem?: string;
}>([
  { received: [counted], due: 4200, payments: [pay(CARD, 5000), pay(CASH, 4200)] },
  { received: [counted, atHand], due: 200, payments: [pay(CARD, 5000), pay(CARD, 4000), pay(CASH, 200)] },
  {
    received: [counted, atHand],
    rows: [typed(CASH, '4.000'), typed(CARD, '200')],
    due: 200,
    payments: [pay(CARD, 5000), pay(CASH, 4000), pay(CARD, 200)],
  },
  { received: [{ ...counted, amount: 9200 }], due: 0, payments: [pay(CARD, 9200)] },
  { received: [{ ...atHand, ...pay(CASH, 9500) }], due: 0, payments: [pay(CASH, 9200)] },
  { received: [{ ...atHand, amount: 9500 }], due: 0, problem: 'tooMuch' },
  { received: [{ ...counted, amount: 9500 }], due: 0, problem: 'counted' },
])('a saved sale of now 9200 that has received $received asks for $due', sale => {
  const { received, rows = [], due, payments, problem } = sale;
  const restoreMovement = { sale_id: 7, invoice_number: 'F-7', payment_status: 'PAID', received } as const;
  const bill = settle(aBill({ restoreMovement, splitPayments: rows }));
  expect(bill).toMatchObject({ due, problem, ...(payments && { payments }) });
});

test('cash is the first offer where the register takes it', () => {
  expect(mainMethod([], methods)?.payment_method_id).toBe(CASH);
  expect(mainMethod([], methods.slice(0, 1))?.payment_method_id).toBe(CARD);
});

test('the notes that a customer may hand over are offered once each', () => {
  expect(quickAmounts(12_345)).toEqual([12_345, 13_000, 15_000, 20_000]);
  expect(quickAmounts(10_000)).toEqual([10_000]);
  expect(quickAmounts(0)).toEqual([]);
});

const amountsOf = (guests: readonly SplitGuest[] | undefined) => guests?.map(({ amount }) => amount);

test.each([
  { currency: 'USD', total: 100, shares: ['33,33', '33,33', '33,34'] },
  { currency: 'COP', total: 10_000, shares: ['3.333', '3.333', '3.334'] },
  { currency: 'COP', total: 100.5, shares: ['33', '33', '34,50'] },
])('$total $currency are shared as the company writes money, and the last person gets the rest', bill => {
  const { currency, total, shares } = bill;
  const line = { ...pizza, unit_price: total };
  const { splitGuests } = splitLineAmongGuests(line, ['A', 'B', 'C'], moneyIn(currency));
  expect(amountsOf(splitGuests)).toEqual(shares);
});

test('nobody pays more than the share, and a payment that is undone is owed again', () => {
  const part = addGuestPayment(ana, CASH, 2000);
  expect([guestBalance(part), pendingGuests({ splitGuests: [part] })]).toEqual([3000, [part]]);
  const paid = addGuestPayment(part, CARD, 9000);
  expect(paid.payments).toMatchObject([pay(CASH, 2000), pay(CARD, 3000)]);
  expect(pendingGuests({ splitGuests: [paid] })).toEqual([]);
  expect(guestBalance({ ...paid, payments: paid.payments.slice(0, -1) })).toBe(3000);
});

test('a person without a share is pending until somebody settles the bill', () => {
  const late = newGuest('Eva');
  expect(pendingGuests({ splitGuests: [late] })).toEqual([late]);
  expect(pendingGuests({ splitGuests: markPendingGuestsPaid([late], CASH) })).toEqual([]);
});

const ten = newGuest('Eva', 10);
const paid = addGuestPayment(ana, CASH);
test.each([
  { others: [ana, luis], amounts: ['5.005', '4.205'] },
  { others: [ana, newGuest('Sol'), newGuest('Paz')], amounts: ['5.003,33', '3,33', '3,34'] },
  { others: [paid, luis], amounts: ['5.000', '4.210'] },
  { others: [{ ...ana, amount: 'x' }, luis], amounts: ['x', '4.210'] },
  { others: [], amounts: [] },
  { others: [paid], amounts: undefined },
])('who leaves with 10 to pay leaves the others $amounts', ({ others, amounts }) => {
  expect(amountsOf(removeSplitGuest([ten, ...others], ten, moneyIn('USD')))).toEqual(amounts);
});

test('who has nothing to pay can leave although all others have paid', () => {
  const late = newGuest('Sol');
  expect(removeSplitGuest([paid, late], late, moneyIn('COP'))).toEqual([paid]);
});
