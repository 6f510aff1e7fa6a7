/*
 * Checks the money rules of the till: how a tab becomes a bill, how the bill is settled, how a
 * line is shared among persons, and what the charge button then offers. Small builders at the top
 * make tabs and payments around one pizza of 9200, and the tables below vary one thing at a time.
 * Tabs go through the bill function before they are settled, because totals, balance and rest are
 * worked out there for a currency. Typed payment rows count only while the total they were typed
 * for still matches, so many cases set that total on purpose. Later tests chain edits on shared
 * tabs, and a last group checks rounding against whole-number arithmetic.
 */
import { expect, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import type { OpenRegister, SessionPaymentMethod } from '../../client/operations/openRegister.ts';
import { type Bill, billOf as billIn } from '../../client/pos/bill/bill.ts';
import { amountsOf, newLine } from '../../client/pos/bill/cart.ts';
import { addLine, changeLine, removeLine } from '../../client/pos/bill/lineChanges.ts';
import {
  deductChange,
  mainMethod,
  newSplitPayment,
  quickAmounts,
  settle as settleIn,
} from '../../client/pos/bill/payments.ts';
import { createPosTab, type PosTab, type SavedSale } from '../../client/pos/bill/posTab.ts';
import {
  editGuest,
  guestsOf,
  newGuest,
  payAllShares,
  payShare,
  pendingGuests,
  removeSplitGuest,
  splitLineAmongGuests,
} from '../../client/pos/bill/splitGuests.ts';
import {
  type ChargeButton,
  type ChargeConditions,
  chargeButtonOf,
} from '../../client/pos/cart/chargeButton.ts';
import type { RequestStatus } from '../../client/shell/outbox/requestStatus.ts';
import { roundMoney, toCents, totalsOf } from '../../shared/amounts.ts';
import { dice } from '../support/dice.ts';

/**
 * The last id is missing from the methods below, so a row that uses it acts like a choice whose
 * method the register no longer offers.
 */
const [CARD, CASH, LOST] = [1, 2, 9];
const methods = [
  { payment_method_id: CARD, payment_method_type: 'CARD' },
  { payment_method_id: CASH, payment_method_type: 'CASH' },
] as SessionPaymentMethod[];
const pay = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });
/**
 * The amount is text as a person types it, so these rows also exercise the parsing of separators,
 * empty input and words.
 */
const typed = (payment_method_id: number | undefined, amount = '') => ({
  ...newSplitPayment(payment_method_id),
  amount,
});

/**
 * The currency matters beyond display: pesos are settled in whole units and dollars in cents, as
 * the table of displayed amounts shows.
 */
const billOf = (tab: PosTab, currency = 'USD') => billIn(tab, currency);
const settle = (bill: Bill, offered = methods) => settleIn(bill, offered);

const pizza = newLine({ product_id: 1, name: 'Pizza', selling_price: 9200 } as ProductChoice);
/**
 * The overrides are spread last, so a case can replace the cart or the split total. With the
 * default of 9200, typed rows count as long as the bill is still one pizza.
 */
const aBill = (more: Partial<PosTab> = {}, currency?: string) =>
  billOf({ ...createPosTab('Mesa 1'), cartItems: [pizza], splitTotal: 9200, ...more }, currency);
/** A saved sale of one pizza with its payments. */
const savedSale = (payments: object[], payment_status = 'PAID') =>
  ({
    sale_id: 7,
    payment_status,
    discount: 0,
    tax: 0,
    total_amount: 9200,
    saleItems: [{ item_id: 1, product_id: 1, quantity: 1, unit_price: 9200, discount: 0, tax: 0 }],
    payments,
  }) as unknown as SavedSale;

/**
 * The source key ties the persons to the pizza line. Their shares follow the price and quantity of
 * that line, while other lines stay outside the split.
 */
const shared = (...splitGuests: PosTab['splitGuests']) => aBill({ splitGuests, splitSourceKey: pizza.key });
/**
 * Together with the next share of 4200 this makes exactly 9200, the price of the pizza, so nothing
 * is left over when both pay.
 */
const ana = newGuest('Ana', '5000');
const luis = newGuest('Luis', '4200');

// Change comes out of cash only, here from the later cash row: 5000 and 9000 with a change of 4800
// leave 5000 and 4200. A row that falls to zero is dropped, and without cash to take it from the
// result is undefined.
test.each([
  { payments: [pay(CASH, 10_000)], change: 800, kept: [pay(CASH, 9200)] },
  { payments: [pay(CASH, 5000), pay(CARD, 5000)], change: 800, kept: [pay(CASH, 4200), pay(CARD, 5000)] },
  { payments: [pay(CASH, 5000), pay(CASH, 9000)], change: 4800, kept: [pay(CASH, 5000), pay(CASH, 4200)] },
  { payments: [pay(CASH, 9200), pay(CASH, 5000)], change: 5000, kept: [pay(CASH, 9200)] },
  { payments: [pay(CARD, 10_000)], change: 800, kept: undefined },
])('the payments $payments with a change of $change are stored as $kept', ({ payments, change, kept }) => {
  expect(deductChange(payments, change, methods)).toEqual(kept);
});

// A single row pays the whole bill whatever amount it holds, so the typed 100 becomes 9200. With
// two rows the amounts count: a dot and a comma both read as thousands here, 5000 + 5000 is 800
// too much, and the cash row shrinks to 4200.
test.each([
  { by: 'the default method', rows: [], payments: [pay(CASH, 9200)] },
  { by: 'one method', rows: [typed(CARD, '100')], payments: [pay(CARD, 9200)] },
  { by: 'a method removed from the register', rows: [typed(LOST)], payments: [pay(CASH, 9200)] },
  {
    by: 'two methods, with change',
    rows: [typed(CASH, '5.000'), typed(CARD, '5,000')],
    payments: [pay(CASH, 4200), pay(CARD, 5000)],
  },
])('a bill of 9200 that is paid by $by sends $payments', ({ rows, payments }) => {
  expect(settle(aBill({ splitPayments: rows }))).toMatchObject({ payments, problem: undefined });
});

// The card row reads as 9000, so the second row has to bring exactly 200. 199,99 leaves a cent
// open, and 500 by card is 300 too much with no cash to return it from. A row without a usable
// amount or method is reported before any sum matters.
test.each([
  { by: 'a cent too little', second: typed(CASH, '199,99'), problem: 'short' },
  { by: 'too much without cash', second: typed(CARD, '500'), problem: 'tooMuch' },
  { by: 'a word', second: typed(CASH, 'cien'), problem: 'unfinished' },
  { by: 'no method', second: typed(undefined, '200'), problem: 'unfinished' },
  { by: 'a removed method', second: typed(LOST, '200'), problem: 'unfinished' },
])('a bill of 9200 is not charged with 9000 by card and $by', ({ second, problem }) => {
  const settlement = settle(aBill({ splitPayments: [typed(CARD, '9.000'), second] }));
  // A settlement with a problem must not announce change, even where the typed amounts exceed the
  // bill.
  expect(settlement).toMatchObject({ problem, change: 0 });
});

// Payments of persons come first, and one method takes what is left: after 2000 in cash the card
// gets 7200. In the last case the shares add up to 11,000, so the second person pays only the 4200
// that the first leaves open.
test.each([
  { case: 'no person has paid', split: shared(ana, luis), payments: [pay(CARD, 9200)] },
  {
    case: 'one has paid a part',
    split: editGuest(shared(ana, luis), ana.id, 'USD', payShare(CASH, 2000)),
    payments: [pay(CASH, 2000), pay(CARD, 7200)],
  },
  {
    case: 'both have paid',
    split: payAllShares(shared(ana, luis), CASH, 'USD'),
    payments: [pay(CASH, 5000), pay(CASH, 4200)],
  },
  {
    case: 'both have paid, whose shares were more than the bill',
    split: payAllShares(shared(ana, newGuest('Luis', '6000')), CASH, 'USD'),
    payments: [pay(CASH, 5000), pay(CASH, 4200)],
  },
])('when $case, the payments of the persons and the rest by card are $payments', ({ split, payments }) => {
  // While a person still owes, these rows are not a division of the bill. Only the method of the
  // first one is used for the rest, and its typed 1 is ignored.
  const bill = billOf({ ...split, splitPayments: [typed(CARD, '1'), typed(undefined)] });
  expect(settle(bill)).toMatchObject({ payments, change: 0, problem: undefined });
});

test('when all persons have paid, the rest of the bill can be split among methods', () => {
  const water = newLine({ product_id: 2, name: 'Agua', selling_price: 1000 } as ProductChoice);
  const pizzaAndWater = { ...shared(ana, luis), cartItems: [pizza, water] };
  const splitPayments = [typed(CARD, '600'), typed(CASH, '500')];
  // The split total is the 1000 for the water, not the full 10,200, because the persons have
  // already paid 9200. The rows bring 600 + 500, so 100 goes back and the cash row is stored as
  // 400.
  const bill = billOf({ ...payAllShares(pizzaAndWater, CARD, 'USD'), splitPayments, splitTotal: 1000 });
  expect(settle(bill)).toMatchObject({
    payments: [pay(CARD, 5000), pay(CARD, 4200), pay(CARD, 600), pay(CASH, 400)],
    change: 100,
  });
  // Too much by card cannot be given back from the cash of a person.
  const byCard = { splitPayments: [typed(CARD, '1500'), typed(undefined)], splitTotal: 1000 };
  expect(settle(billOf({ ...payAllShares(pizzaAndWater, CASH, 'USD'), ...byCard })).problem).toBe('tooMuch');
  // The rows were typed for the rest, and no longer count once a person owes again.
  const undone = editGuest(bill, luis.id, 'USD', () => ({ payments: [] }));
  // The 4200 of the undone share and the 1000 for the water are open again, which makes 5200. The
  // payment of the other person stays.
  const owing = { due: 5200, payments: [pay(CARD, 5000)], problem: 'chooseMethod' };
  expect(settle(billOf(undone))).toMatchObject(owing);
});

test('the balance of a saved sale is paid with one method, and an empty bill cannot be charged', () => {
  // An unpaid saved sale brings its own line, so the cart stays empty and the 9200 come from the
  // sale alone.
  const lent = { cartItems: [], restoreMovement: savedSale([], 'PENDING') };
  // Both rows are typed for the present total but would bring only 20. For such a balance their
  // amounts are not used, and the card pays all of it.
  const rows = [typed(CARD, '10'), typed(CARD, '10')];
  expect(settle(aBill({ ...lent, splitPayments: rows })).payments).toEqual([pay(CARD, 9200)]);
  expect(settle(aBill({ cartItems: [] })).problem).toBe('nothingDue');
  expect(settle(aBill(), []).problem).toBe('noMethods');
});

// The rows always bring 9200. Pesos round to whole units with halves going up, so 9199.5 reads
// 9200 and is paid, while 9200.5 reads 9201 and is short by one. In dollars the 0.4 stays visible
// and is missing.
test.each([
  { currency: 'COP', total: 9200.4, reads: 9200, problem: undefined },
  { currency: 'COP', total: 9199.5, reads: 9200, problem: undefined },
  { currency: 'COP', total: 9200.5, reads: 9201, problem: 'short' },
  { currency: 'COP', total: 9199.4, reads: 9199, problem: 'tooMuch' },
  { currency: 'USD', total: 9200.4, reads: 9200.4, problem: 'short' },
])('a bill of $total $currency is paid with the displayed $reads', bill => {
  const { currency, total, reads, problem } = bill;
  const cartItems = [{ ...pizza, unit_price: total }];
  const rows = { splitPayments: [typed(CARD, '200'), typed(CARD, '9.000')], splitTotal: reads };
  expect(settle(aBill({ cartItems, ...rows }, currency))).toMatchObject({ problem });
  // Cash equal to the displayed amount must settle the bill without change or a remaining
  // fraction. The due amount tells for which total the cash was typed.
  const handed = { amount: reads, due: reads };
  const paid = { payments: [pay(CASH, reads)], change: 0, problem: undefined };
  expect(settleIn(aBill({ cartItems }, currency), methods, handed)).toMatchObject(paid);
});

/**
 * A counted payment has to stay as it is, while one that is not yet counted can still be reduced
 * or replaced by another method. The table below depends on this difference.
 */
const counted = { ...pay(CARD, 5000), name: 'Tarjeta', is_counted: true };
const atHand = { ...pay(CARD, 4000), name: 'Tarjeta', is_counted: false };
// In the third case the rows of 4000 and 200 replace the uncounted 4000 and also pay the 200 due,
// while the counted 5000 stays. Overpaid uncounted cash shrinks from 9500 to 9200. The same excess
// by card is too much, and in a counted payment it is a problem of its own.
test.each<{
  received: object[];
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
  {
    received: [counted, { ...atHand, amount: 4200 }],
    rows: [typed(CASH)],
    due: 0,
    payments: [pay(CARD, 5000), pay(CASH, 4200)],
  },
  {
    received: [counted, atHand],
    rows: [typed(CARD)],
    due: 200,
    payments: [pay(CARD, 5000), pay(CARD, 4000), pay(CARD, 200)],
  },
  { received: [{ ...counted, amount: 9200 }], due: 0, payments: [pay(CARD, 9200)] },
  { received: [{ ...atHand, ...pay(CASH, 9500) }], due: 0, payments: [pay(CASH, 9200)] },
  { received: [{ ...atHand, amount: 9500 }], due: 0, problem: 'tooMuch' },
  { received: [{ ...counted, amount: 9500 }], due: 0, problem: 'counted' },
])('a saved sale that now costs 9200 and has received $received has a balance of $due', sale => {
  const { received, rows = [], due, payments, problem } = sale;
  const bill = aBill({ cartItems: [], restoreMovement: savedSale(received), splitPayments: rows });
  // The rest is only known once the bill is built, so it is added afterwards. Without it the typed
  // rows would belong to another total and would not count.
  const settlement = settle({ ...bill, splitTotal: bill.rest });
  // Cases without expected payments are the ones with a problem, so they check instead that no
  // change is announced.
  expect(settlement).toMatchObject({ due, problem, ...(payments ? { payments } : { change: 0 }) });
});

const order = aBill();
/** A saved sale of now 9200 that has received a payment. */
const aSavedSale = (payment: object, more: Partial<PosTab> = {}) =>
  aBill({ cartItems: [], restoreMovement: savedSale([{ ...atHand, ...payment }]), ...more });
const paidSale = aSavedSale(pay(CASH, 9200));
/**
 * The sale was paid in cash, and a single card row typed for the full 9200 asks to replace that
 * payment. No money is due, yet the payments differ from the stored ones.
 */
const movedToCard = aSavedSale(pay(CASH, 9200), { splitPayments: [typed(CARD)], splitTotal: 9200 });
const cheaperSale = aSavedSale(pay(CASH, 9500));
const paidByPersons = billOf(payAllShares(shared(ana, luis), CASH, 'USD'));

/**
 * These fragments override single conditions of an otherwise open and unlocked register, so each
 * row of the table names only what is unusual.
 */
const blocked = { isChargeable: false };
const closed = { terminalState: { methods: [], session: undefined } };
const request = (state: RequestStatus['state']) => ({
  isLocked: true,
  sent: { fate: { state } as RequestStatus },
});

// An undefined amount means that the button shows none, and an undefined action that it leads
// nowhere. Amounts are differences to what was received: 9200 - 9000 charges 200, and 9500 - 9200
// gives back 300. Saving a paid sale needs no open register, but charging does. A request that was
// refused or never arrived can be resumed even when the order may not be sold.
test.each<
  [string, ChargeButton['text'], number | undefined, ChargeButton['action'], Bill, Partial<ChargeConditions>?]
>([
  ['a new order', 'charge', 9200, 'checkout', order],
  ['an order that persons have paid', 'charge', 0, 'checkout', paidByPersons],
  ['an order that cannot be sold', 'charge', 9200, undefined, order, blocked],
  ['an order at a closed register', 'charge', 9200, undefined, order, closed],

  ['a paid sale', 'save', undefined, 'save', paidSale],
  ['a paid sale at a closed register', 'save', undefined, 'save', paidSale, closed],
  ['a paid sale that may not be changed', 'save', undefined, undefined, paidSale, blocked],
  ['a paid sale that moves to the card', 'save', undefined, 'checkout', movedToCard],
  ['a sale that costs more', 'charge', 200, 'checkout', aSavedSale(pay(CASH, 9000))],
  ['a sale that costs less', 'giveBack', 300, 'checkout', cheaperSale],
  ['a sale that may not cost less', 'save', undefined, undefined, cheaperSale, blocked],
  ['a sale by card that costs less', 'save', undefined, 'checkout', aSavedSale(pay(CARD, 9500))],

  ['an order that is being stored', 'sending', 9200, undefined, order, { isLocked: true }],
  ['an order on its way', 'sending', 9200, undefined, order, request('onItsWay')],
  ['a refund without a response', 'sending', 300, undefined, cheaperSale, request('unknown')],
  ['a refused order', 'sendAgain', 9200, 'resume', order, { ...request('refused'), ...blocked }],
  ['a paid sale that never arrived', 'sendAgain', undefined, 'resume', paidSale, request('neverArrived')],
  ['a stored order', 'showReceipt', undefined, 'resume', order, request('stored')],
])('the button of %s says "%s", shows %s and leads to %s', (_, text, amount, action, bill, conditions) => {
  const terminalState = { methods, session: { session_id: 1 } as OpenRegister };
  const usual = { terminalState, isChargeable: true, isLocked: false };
  // toEqual treats a missing property like an undefined one, so the button may leave out its
  // amount or action.
  expect(chargeButtonOf(bill, { ...usual, ...conditions })).toEqual({ text, amount, action });
});

test.each([
  { lines: 10, quantity: 1, unit_price: 1.03, discount: 0, tax: 1.03 * 0.19, total: 12.26 },
  { lines: 1, quantity: 0.333, unit_price: 10.01, discount: 0, tax: 0.633_333, total: 3.97 },
  { lines: 1, quantity: 0.8, unit_price: 4.17, discount: 0.332, tax: 0, total: 3 },
])('a saved sale of $total has no balance, and after an addition only that of the new goods', sale => {
  const { lines, total, ...line } = sale;
  const sold = Array.from({ length: lines }, (_, index) => ({
    ...line,
    item_id: index + 1,
    product_id: 2,
  }));
  const sums = totalsOf(sold, { discount: 0, tax: 0 });
  // The server sums up exact amounts and stores each line rounded to cents.
  const saleItems = sold.map(item => ({
    ...item,
    discount: roundMoney(item.discount),
    tax: roundMoney(item.tax),
  }));
  // The exact sums are spread after the saved sale and so replace its 9200, while the lines carry
  // the rounded values. The bill has to trust these stored sums to find no balance.
  const restoreMovement = { ...savedSale([pay(CASH, total)]), ...sums, saleItems } as unknown as SavedSale;
  const opened = aBill({ cartItems: [], restoreMovement });
  expect([opened.total, opened.balance]).toEqual([total, 0]);
  // The default cart adds one pizza to the restored goods, so exactly 9200 may be due. A rounding
  // difference of the old lines would show up here.
  const grown = aBill({ restoreMovement });
  expect(grown.balance).toBe(9200);
  // Sums up the lines again with the amounts of each and those of the order level, which has to
  // give the same total as the bill on screen.
  const asSent = grown.lines.map(each => ({ ...each, ...amountsOf(each) }));
  const { discount, tax, total_amount } = totalsOf(asSent as LineAmounts, grown.orderLevelAmounts);
  expect(total_amount).toBe(grown.total);
  // A rounding difference must not be evened out with a negative discount or tax.
  expect(Math.min(discount, tax)).toBeGreaterThanOrEqual(0);
});

/**
 * Derived from the function itself, so the casts in these tests follow when its parameter changes.
 */
type LineAmounts = Parameters<typeof totalsOf>[0];

test('totals with discounts and taxes match an exact calculation in cents', () => {
  const pick = dice(7);
  // Picks a whole number from 0 up to and including the given one.
  const upTo = (most: number) => pick(...Array(most + 1).keys());
  /** Rounds hundredths of a cent to cents. */
  const inCents = (amount: number) => Math.floor((amount + 50) / 100);
  for (let order = 0; order < 3000; order += 1) {
    const goods = Array.from({ length: pick(1, 2, 5) }, () => {
      // Prices are whole cents and quantities whole hundredths from 0.01 to 10, so their product
      // is a whole number of hundredths of a cent. A price of 2.50 and a quantity of 1.5 give 250
      // * 150 = 37,500, which is 3.75.
      const [price, quantity, given, taxed] = [upTo(pick(9, 999, 9999)), 1 + upTo(999), upTo(100), upTo(30)];
      const gross = price * quantity;
      // The discount is rounded to cents per line but never exceeds the goods. For a gross of 50,
      // half a cent, a full discount would round up to 100, so it is capped at 50.
      const discount = Math.min(gross, inCents(gross * (given / 100)) * 100);
      // Tax is charged on what remains after the discount and rounded per line as well.
      const tax = inCents(Math.round((gross - discount) * taxed) / 100) * 100;
      const line = newLine({ product_id: 1, selling_price: price / 100 } as ProductChoice);
      const rates = { discount_rate: given, tax_rate: taxed };
      return { line: { ...line, quantity: quantity / 100, ...rates }, gross, discount, tax };
    });
    const sum = (name: 'gross' | 'discount' | 'tax') => goods.reduce((sum, each) => sum + each[name], 0);
    const [discount, tax] = [inCents(sum('discount')), inCents(sum('tax'))];
    // The unrounded sums are combined first and rounded once. Adding the rounded discount and tax
    // instead could be a cent off.
    const total = inCents(sum('gross') - sum('discount') + sum('tax'));
    const lines = goods.map(({ line }) => ({ ...line, ...amountsOf(line) })) as LineAmounts;
    for (const line of lines) expect(Math.min(line.discount, line.tax)).toBeGreaterThanOrEqual(0);
    const stored = Object.values(totalsOf(lines, { discount: 0, tax: 0 })).map(toCents);
    // The values are compared in the order in which the result holds them. The first is expected
    // to follow from the rounded others, so that the stored numbers add up exactly: subtotal -
    // discount + tax = total.
    expect(stored).toEqual([total + discount - tax, discount, tax, total]);
  }
});

// Cash comes second in the list, so its choice does not depend on the order. Without it the card
// is taken.
test('cash is the preselected method if the register accepts it', () => {
  expect(mainMethod([], methods)?.payment_method_id).toBe(CASH);
  expect(mainMethod([], methods.slice(0, 1))?.payment_method_id).toBe(CARD);
});

// The exact total comes first, followed by rounder amounts above it. 10,000 is already round, so
// all suggestions fall together into one, and a total of zero suggests nothing.
test('the suggested cash amounts contain no duplicates', () => {
  expect(quickAmounts(12_345)).toEqual([12_345, 13_000, 15_000, 20_000]);
  expect(quickAmounts(10_000)).toEqual([10_000]);
  expect(quickAmounts(0)).toEqual([]);
});

/**
 * Passes undefined on, which is how the removal of a person reports that it is refused.
 */
const sharesOf = (split: PosTab | undefined, currency = 'USD') =>
  split && guestsOf(split, currency).map(each => each.share);

// Shares are rounded down to the smallest displayed unit, and the last one makes up the
// difference. 100.5 pesos read as 101, so 33 + 33 leaves 35.
test.each([
  { currency: 'USD', total: 100, shares: [33.33, 33.33, 33.34] },
  { currency: 'COP', total: 10_000, shares: [3333, 3333, 3334] },
  { currency: 'COP', total: 100.5, shares: [33, 33, 35] },
])('$total $currency are divided into displayable amounts, and the last person pays the remainder', bill => {
  const { currency, total, shares } = bill;
  const line = { ...pizza, unit_price: total };
  const split = aBill({ cartItems: [line], ...splitLineAmongGuests(line, ['A', 'B', 'C']) });
  expect(sharesOf(split, currency)).toEqual(shares);
});

/**
 * Keeps the key of the single pizza, which the quantity step below relies on to find the line. Six
 * at 5000 make 30,000, or 10,000 for each person.
 */
const sixPizzas = { ...pizza, quantity: 6, unit_price: 5000 };
const amongThree = billOf({
  ...createPosTab('Mesa 1'),
  cartItems: [sixPizzas],
  ...splitLineAmongGuests(sixPizzas, ['Ana', 'Luis', 'Eva']),
});
/**
 * Persons are found by name in the tab at hand, so a step also works on tabs that were built
 * elsewhere.
 */
const idOf = (tab: PosTab, name: string) => tab.splitGuests.find(guest => guest.name === name)?.id ?? '';
/**
 * Without an amount, the payment covers all that the person still owes.
 */
const pays = (name: string) => (tab: PosTab) => editGuest(tab, idOf(tab, name), 'USD', payShare(CASH));
/**
 * Takes back only the latest payment of the person and keeps earlier ones.
 */
const undoes = (name: string) => (tab: PosTab) =>
  editGuest(tab, idOf(tab, name), 'USD', ({ payments }) => ({ payments: payments.slice(0, -1) }));
const types = (name: string, amount: string) => (tab: PosTab) =>
  editGuest(tab, idOf(tab, name), 'USD', () => ({ amount }));
/**
 * A refused removal leaves the tab as it was.
 */
const leaves = (name: string) => (tab: PosTab) => removeSplitGuest(tab, idOf(tab, name), 'USD') ?? tab;
/**
 * Sets the new total quantity, so 12 means six more than the six at the start.
 */
const pizzas = (quantity: number) => (tab: PosTab) => changeLine(tab, pizza.key, { quantity });
/**
 * Runs the steps from left to right. All cases start from the same tab, so a step has to return a
 * new one instead of changing it.
 */
const after = (...steps: ((tab: PosTab) => PosTab)[]) =>
  steps.reduce<PosTab>((tab, step) => step(tab), amongThree);

// Before any payment, shares follow the line: 12 pizzas make 60,000 and 20,000 each. Once someone
// has paid, added goods stay on the bill undivided, even after that payment is undone. Goods taken
// off lower the open shares: 4 pizzas cost 20,000, and the unpaid 10,000 is halved. After the
// undo, a typed 4000 leaves 26,000 of the original 30,000 for two, while 40,000 also covers the
// six added pizzas.
test.each([
  { event: 'six more are ordered', steps: [pizzas(12)], shares: [20_000, 20_000, 20_000] },
  {
    event: 'two more are ordered after Ana has paid',
    steps: [pays('Ana'), pizzas(8)],
    shares: [10_000, 10_000, 10_000],
  },
  {
    event: 'two are taken off after Ana has paid',
    steps: [pays('Ana'), pizzas(4)],
    shares: [10_000, 5000, 5000],
  },
  {
    event: 'they are ordered again after Luis has paid the smaller share',
    steps: [pays('Ana'), pizzas(4), pays('Luis'), pizzas(6)],
    shares: [10_000, 5000, 5000],
  },
  {
    event: 'the only payment is undone after six more were ordered',
    steps: [pays('Ana'), pizzas(12), undoes('Ana')],
    shares: [10_000, 10_000, 10_000],
  },
  {
    event: 'one of two payments is undone after six more were ordered',
    steps: [pays('Ana'), pizzas(12), pays('Luis'), undoes('Ana')],
    shares: [10_000, 10_000, 10_000],
  },
  {
    event: 'the only payment is undone after three were taken off',
    steps: [pays('Ana'), pizzas(3), undoes('Ana')],
    shares: [5000, 5000, 5000],
  },
  {
    event: 'Ana pays less than the others after her payment was undone',
    steps: [pays('Ana'), pizzas(12), undoes('Ana'), types('Ana', '4000')],
    shares: [4000, 13_000, 13_000],
  },
  {
    event: 'Ana also pays the six that were ordered before her payment was undone',
    steps: [pays('Ana'), pizzas(12), undoes('Ana'), types('Ana', '40000')],
    shares: [40_000, 10_000, 10_000],
  },
  {
    event: 'Eva leaves after the only payment was undone',
    steps: [pays('Ana'), pizzas(12), undoes('Ana'), leaves('Eva')],
    shares: [15_000, 15_000],
  },
  {
    event: 'Luis pays after the only payment was undone, and more are ordered',
    steps: [pays('Ana'), pizzas(12), undoes('Ana'), pays('Luis'), pizzas(15)],
    shares: [10_000, 10_000, 10_000],
  },
])('three persons share six pizzas for 30.000. When $event, the shares are $shares', ({ steps, shares }) => {
  expect(sharesOf(after(...steps))).toEqual(shares);
});

test('the shares of all persons pay exactly the balance of the bill', () => {
  const smaller = after(pays('Ana'), pizzas(4));
  // Four pizzas cost 20,000, made up of the 10,000 already paid in cash and two reduced shares of
  // 5000.
  expect(settle(billOf(payAllShares(smaller, CARD, 'USD')))).toMatchObject({
    payments: [pay(CASH, 10_000), pay(CARD, 5000), pay(CARD, 5000)],
    change: 0,
  });
});

// These prices do not divide evenly by three or leave a large remainder, so a share recalculated
// after each payment could drift by a unit.
test.each([
  { currency: 'COP', price: 11 },
  { currency: 'COP', price: 20_000 },
  { currency: 'USD', price: 20 },
  { currency: 'USD', price: 19.99 },
])('shares paid one after the other add up to $price $currency', ({ currency, price }) => {
  const line = { ...pizza, unit_price: price };
  const split = splitLineAmongGuests(line, ['Ana', 'Luis', 'Eva']);
  const bill = aBill({ cartItems: [line], ...split });
  const pay = (tab: PosTab, { id }: { id: string }) => {
    // No open share may be capped at any moment, since a cap would mean that the earlier payments
    // had taken too much.
    expect(guestsOf(tab, currency).filter(({ limit }) => limit !== undefined)).toEqual([]);
    return editGuest(tab, id, currency, payShare(CASH));
  };
  expect(billOf(split.splitGuests.reduce(pay, bill), currency).balance).toBe(0);
});

// The shares still say 5000 and 4200, but the line now costs 6000. In the order of the persons,
// the first keeps 5000 and the second owes the remaining 1000.
test('shares typed for a larger line never add up to more than its present price', () => {
  const split = shared(ana, luis);
  const cheaper = changeLine(split, pizza.key, { unit_price: 6000 });
  expect(pendingGuests(cheaper, 'USD')).toMatchObject([
    { name: 'Ana', due: 5000 },
    { name: 'Luis', due: 1000 },
  ]);
  const limitsOf = (tab: PosTab) => guestsOf(tab, 'USD').map(({ limit }) => limit);
  expect(limitsOf(cheaper)).toEqual([undefined, undefined]);
  // The cap appears only after a payment, when the shares can no longer be exchanged freely: 6000
  // - 5000 leaves at most 1000.
  expect(limitsOf(pays('Ana')(cheaper))).toEqual([undefined, 1000]);
});

test('a person cannot pay more than the share, and an undone payment is owed again', () => {
  const balancesOf = (split: PosTab) => guestsOf(split, 'USD').map(({ balance }) => balance);
  const part = editGuest(shared(ana, luis), ana.id, 'USD', payShare(CASH, 2000));
  // The empty object only demands that a second person is pending, because toMatchObject compares
  // the length of arrays.
  expect([balancesOf(part), pendingGuests(part, 'USD')]).toMatchObject([
    [3000, 4200],
    [{ name: 'Ana' }, {}],
  ]);
  // Of the 9000 only the open 3000 is accepted, since 2000 of the share of 5000 is already paid.
  const paid = editGuest(part, ana.id, 'USD', payShare(CARD, 9000));
  expect(paid.splitGuests[0]?.payments).toMatchObject([pay(CASH, 2000), pay(CARD, 3000)]);
  expect(pendingGuests(paid, 'USD')).toMatchObject([{ name: 'Luis' }]);
  const undone = editGuest(paid, ana.id, 'USD', ({ payments }) => ({ payments: payments.slice(0, -1) }));
  expect(balancesOf(undone)).toEqual([3000, 4200]);
});

test.each(['2000', ''])(
  'when a share is lowered to "%s" after a payment of 5000, the others share the rest',
  amount => {
    // The person who pays stands between two others without an amount, so the rest has to go to
    // both sides: 9200 - 5000 is 4200, or 2100 each. The 5000 already paid counts even when a
    // smaller share is typed.
    const split = shared(newGuest('Eva'), ana, newGuest('Sol'));
    const paid = editGuest(split, ana.id, 'COP', payShare(CASH));
    const lowered = editGuest(paid, ana.id, 'COP', () => ({ amount }));
    expect(guestsOf(lowered, 'COP').map(({ balance }) => balance)).toEqual([2100, 0, 2100]);
  },
);

test('a person without a share is pending until the bill is paid', () => {
  const split = shared(newGuest('Eva', '0'));
  expect(pendingGuests(split, 'USD')).toHaveLength(1);
  expect(pendingGuests(payAllShares(split, CASH, 'USD'), 'USD')).toEqual([]);
});

const ten = newGuest('Eva', '10');
/**
 * The fallback only satisfies the type of the array access, as the split has exactly one person.
 */
const paid = editGuest(shared(ana), ana.id, 'USD', payShare(CASH)).splitGuests[0] ?? ana;
test.each([
  { others: [ana, luis], shares: [5005, 4205] },
  { others: [ana, newGuest('Sol', '0'), newGuest('Paz', '0')], shares: [5003.33, 3.33, 3.34] },
  { others: [paid, luis], shares: [5000, 4210] },
  { others: [{ ...ana, amount: 'x' }, luis], shares: [undefined, 4210] },
  { others: [newGuest('Sol'), luis], shares: [5000, 4200] },
  { others: [], shares: [] },
  { others: [paid], shares: undefined },
])('after removing a share of 10, the others are $shares', ({ others, shares }) => {
  expect(sharesOf(removeSplitGuest(shared(ten, ...others), ten.id, 'USD'))).toEqual(shares);
});

// Each share is 2300. The second pizza came after a payment and stays undivided, so the two open
// shares only gain 1150 each and become 3450.
test('removing a person after another has paid divides only her share among the others', () => {
  const split = splitLineAmongGuests(pizza, ['Ana', 'Luis', 'Eva', 'Sol']);
  const [first = ana, , , last = ana] = split.splitGuests;
  const paid = editGuest(aBill(split), first.id, 'COP', payShare(CASH));
  const twoPizzas = changeLine(paid, pizza.key, { quantity: 2 });
  expect(sharesOf(removeSplitGuest(twoPizzas, last.id, 'COP'), 'COP')).toEqual([2300, 3450, 3450]);
});

test('a person without a balance can be removed even if all others have paid', () => {
  // With a share of zero nothing has to pass to the others, which is why this removal is allowed
  // although a share of 10 is refused in the same situation.
  const late = newGuest('Sol', '0');
  expect(removeSplitGuest(shared(paid, late), late.id, 'COP')?.splitGuests).toEqual([paid]);
});

test('if the order has changed since another method than cash was chosen, the checkout asks for it again', () => {
  const byCard = aBill({ splitPayments: [typed(CARD)] });
  const inCash = aBill({ splitPayments: [typed(CASH)] });
  const water = newLine({ product_id: 2, name: 'Agua', selling_price: 9200 } as ProductChoice);
  const both = addLine(byCard, water);
  // The water costs as much as the removed pizza, so the total is 9200 as before. The change must
  // be noticed from the order itself, not from the amount.
  const other = removeLine(addLine(byCard, water), pizza.key);
  const more = changeLine(byCard, pizza.key, { quantity: 2 });
  const divided = aBill({ splitPayments: [typed(CASH, '4.000'), typed(CARD, '5.200')] });
  // The first four had a card involved and are asked again. The last was cash only, and cash stays
  // selected for the larger bill.
  const changed = [both, other, more, addLine(divided, water), addLine(inCash, water)];
  const settled = [byCard, ...changed].map(tab => settle(billOf(tab)));
  const ASKED = [undefined, 'chooseMethod'];
  expect(settled.map(({ method, problem }) => [method?.payment_method_id, problem])).toEqual([
    [CARD, undefined],
    ...[ASKED, ASKED, ASKED, ASKED],
    [CASH, undefined],
  ]);
  // All of a paid sale was to move to the card.
  expect(settle({ ...movedToCard, hasOldPayments: true }).problem).toBe('chooseMethod');
  // Cash that is typed before the method is chosen stays.
  const handed = { amount: 20_000, due: 18_400 };
  expect(settleIn(billOf(both), methods, handed)).toMatchObject({ cash: 20_000, problem: 'chooseMethod' });
  // A divided payment that was given up, or whose rows were changed to a single one without a method.
  const givenUp = [divided, aBill({ splitPayments: [typed(undefined)] })];
  // Without a split total the rows belong to no amount, so neither two filled rows nor a single
  // empty one may be taken as a choice.
  for (const tab of givenUp)
    expect(settle(billOf({ ...tab, splitTotal: undefined })).problem).toBe('chooseMethod');
  // The rows are shown while they still pay the whole bill.
  expect(settle(billOf({ ...divided, hasOldPayments: true })).problem).toBe(undefined);
});

test('amounts typed for another total do not count as payments', () => {
  const rows = { splitPayments: [typed(CASH, '9.200'), typed(CARD, '')], splitTotal: 9200 };
  // The second pizza gets a key of its own, because lines are told apart by their key.
  const twice = [pizza, { ...pizza, key: 'more' }];
  const settlement = settle(aBill({ ...rows, cartItems: twice }));
  expect(settlement).toMatchObject({ due: 18_400, payments: [], change: 0, problem: 'chooseMethod' });
  // The typed cash only counts for the amount it was typed for: 50,000 - 9200 gives 40,800.
  const handed = { amount: 50_000, due: 9200 };
  expect(settleIn(aBill(), methods, handed).change).toBe(40_800);
  // Another terminal has already received the payment.
  const restoreMovement = savedSale([pay(CASH, 9200)]);
  // Nothing is due any more, so the typed cash no longer fits and must not produce change.
  expect(settleIn(aBill({ cartItems: [], restoreMovement }), methods, handed).change).toBe(0);
});
