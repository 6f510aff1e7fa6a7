import { roundMoney, splitAmount } from '../../../shared/amounts.ts';
import { asWritten, difference } from '../../../shared/money.ts';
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

/** What the company does not write, nobody is asked for: where it shows no cents, the shares have none. */
function equalShares(amount: number, count: number, currency: string): number[] {
  const smallest = asWritten(0.01, currency) === 0 ? 100 : 1;
  return splitAmount(amount, Array(count).fill(1), cents => Math.floor(cents / smallest) * smallest);
}

/** One person for each name, with equal shares of the line. The rest of the bill stays common. */
export const splitLineAmongGuests = (line: CartLine, names: readonly string[]) => ({
  splitGuests: names.map(name => newGuest(name)),
  splitSourceKey: line.key,
  splitPayments: [],
});

type Split = Pick<PosTab, 'cartItems' | 'splitGuests' | 'splitSourceKey'>;

export const sharedLine = ({ cartItems, splitSourceKey }: Split) =>
  cartItems.find(line => line.key === splitSourceKey);

export const isShared = ({ splitGuests, splitSourceKey }: Split, line: CartLine) =>
  splitGuests.length > 0 && splitSourceKey === line.key;

/** What persons have paid for the line that they share. */
export const guestsPaid = ({ splitGuests }: Pick<Split, 'splitGuests'>) =>
  sumOf(splitGuests.flatMap(({ payments }) => payments));

/** A person who shares a line, with what she has to pay of it now. */
export type Guest = ReturnType<typeof guestsOf>[number];

/** The shares follow the line, and nobody is asked for more than what is left of it, or of the bill. */
export function guestsOf(split: PosTab, currency: string) {
  const { splitGuests } = split;
  const line = sharedLine(split);
  const worth = line ? asWritten(amountsOf(line).total, currency) : 0;
  const total = Math.min(worth, billOf(split, currency).balance + guestsPaid(split));
  // Whoever has paid more than her share is now has paid it for the others.
  const taken = splitGuests.reduce((sum, guest) => sum + Math.max(shareOf(guest) ?? 0, paidBy(guest)), 0);
  const equal = splitGuests.filter(isEqual);
  const shares = equalShares(Math.max(0, total - taken), equal.length, currency);
  const unpaid = Math.max(0, total - guestsPaid(split));
  let left = unpaid;
  return splitGuests.map(guest => {
    const share = isEqual(guest) ? shares[equal.indexOf(guest)] : shareOf(guest);
    const paid = paidBy(guest);
    // Nobody can say while a share cannot be read.
    const balance =
      share === undefined ? undefined : Math.min(Math.max(0, difference(share, paid, currency)), unpaid);
    // Shares that were typed may come to more than the line costs: when all pay now, the first ones pay theirs.
    const due = balance && roundMoney(Math.min(balance, left));
    left -= due ?? 0;
    return { ...guest, share, paid, balance, due };
  });
}

const isEqual = ({ amount, payments }: SplitGuest) => amount.trim() === '' && payments.length === 0;
const paidBy = ({ payments }: SplitGuest) => sumOf(payments);

/** What somebody has typed, or else what was paid. Undefined while it cannot be read. */
const shareOf = (guest: SplitGuest) => (guest.amount.trim() ? readAmount(guest.amount) : paidBy(guest));

export const isPending = ({ payments, balance }: Guest) =>
  payments.length === 0 || balance === undefined || balance > 0;

export const pendingGuests = (split: PosTab, currency: string) => guestsOf(split, currency).filter(isPending);

type GuestChange = (guest: Guest) => Partial<SplitGuest>;

/** Changes one person, whose share may be another one by then. */
export function editGuest(tab: PosTab, id: string, currency: string, change: GuestChange): PosTab {
  const guest = guestsOf(tab, currency).find(each => each.id === id);
  const values = guest && change(guest);
  const splitGuests = tab.splitGuests.map(each => (each.id === id ? { ...each, ...values } : each));
  return { ...tab, splitGuests };
}

/** Nobody pays more than the share, which stays as it is from then on. */
export const payShare =
  (payment_method_id: number, most = Number.POSITIVE_INFINITY): GuestChange =>
  ({ amount, payments, share = 0, balance }) => {
    if (balance === undefined) return {};
    const payment = { id: newId(), payment_method_id, amount: Math.min(most, balance) };
    return { amount: amount || writeAmount(share), payments: [...payments, payment] };
  };

/** All who have not paid yet do it now, one after the other. */
export const payAllShares = (tab: PosTab, payment_method_id: number, currency: string) =>
  pendingGuests(tab, currency).reduce(
    (left, { id }) => editGuest(left, id, currency, payShare(payment_method_id)),
    tab,
  );

/** The others who have not paid yet take over the share. Undefined when there is nobody who could. */
export function removeSplitGuest(tab: PosTab, id: string, currency: string): PosTab | undefined {
  const share = guestsOf(tab, currency).find(guest => guest.id === id)?.share;
  const others = { ...tab, splitGuests: tab.splitGuests.filter(guest => guest.id !== id) };
  const heirs = pendingGuests(others, currency).filter(guest => guest.share !== undefined);
  // Without shares of their own they have it already.
  if (!share || others.splitGuests.length === 0 || heirs.some(isEqual)) return others;
  const parts = equalShares(share, heirs.length, currency);
  const takeOver = (left: PosTab, { id, share = 0 }: Guest, index: number) =>
    editGuest(left, id, currency, () => ({ amount: writeAmount(share + (parts[index] ?? 0)) }));
  return heirs.length > 0 ? heirs.reduce(takeOver, others) : undefined;
}

/** All that a saved sale tells of its persons. */
export function splitNote(split: Split): string {
  const { length } = split.splitGuests;
  return length > 0
    ? `Producto repartido entre ${length} ${length === 1 ? 'persona' : 'personas'}: ${sharedLine(split)?.product.name}`
    : '';
}
