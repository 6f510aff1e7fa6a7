import { roundMoney, splitAmount } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import { newId } from '../../shell/records/newId.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { billOf } from './bill.ts';
import { amountsOf, type CartLine } from './cart.ts';
import { sumOf } from './money.ts';
import type { PosTab, SplitGuest } from './posTab.ts';

export const newGuest = (name: string, amount = ''): SplitGuest => ({
  id: newId(),
  name,
  amount,
  payments: [],
});

/** Splits an amount equally. Shares have no cents if the company's currency is displayed without them. */
function equalShares(amount: number, count: number, currency: string): number[] {
  const smallest = roundToCurrency(0.01, currency) === 0 ? 100 : 1;
  return splitAmount(amount, Array(count).fill(1), cents => Math.floor(cents / smallest) * smallest);
}

/** Splits a line equally among guests with these names. The other lines are not split. */
export const splitLineAmongGuests = (line: CartLine, names: readonly string[]) => ({
  splitGuests: names.map(name => newGuest(name)),
  splitSourceKey: line.key,
  sharedAmount: undefined,
  splitPayments: [],
});

type Split = Pick<PosTab, 'cartItems' | 'splitGuests' | 'splitSourceKey'>;

export const sharedLine = ({ cartItems, splitSourceKey }: Split) =>
  cartItems.find(line => line.key === splitSourceKey);

export const isShared = ({ splitGuests, splitSourceKey }: Split, line: CartLine) =>
  splitGuests.length > 0 && splitSourceKey === line.key;

/** Total that guests have paid for the line that they share. */
export const totalPaidByGuests = ({ splitGuests }: Pick<Split, 'splitGuests'>) =>
  sumOf(splitGuests.flatMap(({ payments }) => payments));

/** Amount that the guests share: the line's current price, or less if less is open of the bill. */
function sharedAmountOf(split: PosTab, currency: string) {
  const { splitGuests } = split;
  const line = sharedLine(split);
  const worth = line ? roundToCurrency(amountsOf(line).total, currency) : 0;
  const open = billOf(split, currency).balance + totalPaidByGuests(split);
  const { sharedAmount = worth } = split;
  // After all payments were undone, the guests share what they had agreed on, and nothing that was ordered since, unless
  // the cashier types shares that are higher.
  const isAgreed =
    !splitGuests.some(hasPaid) && sumOfShares(splitGuests.filter(hasTypedShare)) <= sharedAmount;
  return Math.min(worth, open, isAgreed ? sharedAmount : worth);
}

/** Guest with the calculated share, the paid and the open amount. */
export type Guest = ReturnType<typeof guestsOf>[number];

/**
 * Calculates the shares. What the table orders after a guest has paid is not split: then the shares can only get
 * smaller. No guest owes more than is open of the line, or of the bill.
 */
export function guestsOf(split: PosTab, currency: string) {
  const { splitGuests } = split;
  const total = sharedAmountOf(split, currency);
  // Fixed shares only hold while the line is worth them.
  const isFixed = splitGuests.some(hasPaid) && difference(total, sumOfShares(splitGuests), currency) >= 0;
  const equal = splitGuests.filter(
    guest => hasEqualShare(guest) && !(isFixed && guest.fixedShare !== undefined),
  );
  const taken = sumOfShares(splitGuests.filter(guest => !equal.includes(guest)));
  const shares = equalShares(Math.max(0, total - taken), equal.length, currency);
  const unpaid = Math.max(0, total - totalPaidByGuests(split));
  let left = unpaid;
  return splitGuests.map(guest => {
    const share = equal.includes(guest) ? shares[equal.indexOf(guest)] : ownShareOf(guest);
    const paid = paidBy(guest);
    // Unknown while the typed share is invalid.
    const owed = share === undefined ? undefined : Math.max(0, difference(share, paid, currency));
    const balance = owed && Math.min(owed, unpaid);
    /** Highest share that the guest can pay; undefined unless the present one is higher. */
    const limit = owed && difference(owed, unpaid, currency) > 0 ? roundMoney(paid + unpaid) : undefined;
    // Typed shares can add up to more than the line costs. If all guests pay now, the first ones pay their full share.
    const due = balance && roundMoney(Math.min(balance, left));
    left -= due ?? 0;
    return { ...guest, share, limit, paid, balance, due };
  });
}

const hasPaid = ({ payments }: SplitGuest) => payments.length > 0;
const paidBy = ({ payments }: SplitGuest) => sumOf(payments);
const hasTypedShare = ({ amount }: SplitGuest) => amount.trim() !== '';
const hasEqualShare = (guest: SplitGuest) => !hasTypedShare(guest) && !hasPaid(guest);

/** Share that was typed, or fixed by a payment. Undefined if the typed one is invalid. */
const ownShareOf = (guest: SplitGuest) =>
  hasTypedShare(guest) ? readAmount(guest.amount) : (guest.fixedShare ?? paidBy(guest));

/** Sum of these shares. A guest who has paid more than the present share has paid the difference for the others. */
const sumOfShares = (guests: readonly SplitGuest[]) =>
  roundMoney(guests.reduce((sum, guest) => sum + Math.max(ownShareOf(guest) ?? 0, paidBy(guest)), 0));

export const isPending = ({ payments, balance }: Guest) =>
  payments.length === 0 || balance === undefined || balance > 0;

export const pendingGuests = (split: PosTab, currency: string) => guestsOf(split, currency).filter(isPending);

type GuestChange = (guest: Guest) => Partial<SplitGuest>;

/**
 * Changes a guest. `change` receives the share as calculated now, which may differ from the displayed one. A change of
 * the payments fixes the shares of all guests.
 */
export function editGuest(tab: PosTab, id: string, currency: string, change: GuestChange): PosTab {
  const guests = guestsOf(tab, currency);
  const guest = guests.find(each => each.id === id);
  const values = guest && change(guest);
  const splitGuests = tab.splitGuests.map((each, index) => ({
    ...each,
    ...(values?.payments && { fixedShare: guests[index]?.share }),
    ...(each.id === id && values),
  }));
  const isFirstPayment = values?.payments && !tab.splitGuests.some(hasPaid);
  return { ...tab, splitGuests, ...(isFirstPayment && { sharedAmount: sharedAmountOf(tab, currency) }) };
}

/** Adds a payment of the open amount, or of `maxAmount` if that is less. */
export const payShare =
  (payment_method_id: number, maxAmount = Number.POSITIVE_INFINITY): GuestChange =>
  ({ payments, balance }) => {
    if (balance === undefined) return {};
    const payment = { id: newId(), payment_method_id, amount: Math.min(maxAmount, balance) };
    return { payments: [...payments, payment] };
  };

/** Pays the open amounts of all guests. Each payment changes what the next guests owe. */
export const payAllShares = (tab: PosTab, payment_method_id: number, currency: string) =>
  pendingGuests(tab, currency).reduce(
    (left, { id }) => editGuest(left, id, currency, payShare(payment_method_id)),
    tab,
  );

/** Removes a guest and gives the share to those who have not paid all yet. Undefined if there are none. */
export function removeSplitGuest(tab: PosTab, id: string, currency: string): PosTab | undefined {
  const guests = guestsOf(tab, currency);
  const share = guests.find(guest => guest.id === id)?.share;
  const others = { ...tab, splitGuests: tab.splitGuests.filter(guest => guest.id !== id) };
  const payers = guests.filter(guest => guest.id !== id && isPending(guest) && guest.share !== undefined);
  // Until a guest pays, those without a typed share divide the rest equally, so they have taken over the share already.
  const isTakenOver = payers.some(hasEqualShare) && !guests.some(hasPaid);
  if (!share || others.splitGuests.length === 0 || isTakenOver) return others;
  const parts = equalShares(share, payers.length, currency);
  const takeOver = (left: PosTab, { id, amount, share = 0 }: Guest, index: number) => {
    const fixedShare = roundMoney(share + (parts[index] ?? 0));
    return editGuest(left, id, currency, () =>
      amount.trim() ? { amount: writeAmount(fixedShare) } : { fixedShare },
    );
  };
  return payers.length > 0 ? payers.reduce(takeOver, others) : undefined;
}

/** Note for the sale about its split. Nothing else about the guests is saved. */
export function splitNote(split: Split): string {
  const { length } = split.splitGuests;
  return length > 0
    ? `Producto repartido entre ${length} ${length === 1 ? 'persona' : 'personas'}: ${sharedLine(split)?.product.name}`
    : '';
}
