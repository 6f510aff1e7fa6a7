import { isOpen, roundMoney, splitAmount } from '../../../server/utils/amounts.ts';
import { newId } from '../../shell/records/newId.ts';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { amountsOf, type CartLine } from './cart.ts';
import { sumOf } from './payments.ts';
import type { PosTab, SplitGuest } from './posTab.ts';
import { type Money, readsAsNothing } from './received.ts';

/** What an account holds of a split when nobody shares anything. */
export const resetSplit = () => ({ splitGuests: [], splitSourceKey: undefined });

export const newGuest = (name: string, share = 0): SplitGuest => ({
  id: newId(),
  name,
  amount: writeAmount(share),
  payments: [],
});

/** What the company does not write, nobody is asked for: where it shows no cents, the shares have none. */
function equalShares(amount: number, count: number, money: Money): number[] {
  const smallest = readsAsNothing(0.01, money) ? 100 : 1;
  return splitAmount(amount, Array(count).fill(1), cents => Math.floor(cents / smallest) * smallest);
}

/** One person for each name, with equal shares of the line. The rest of the bill stays common. */
export const splitLineAmongGuests = (line: CartLine, names: readonly string[], money: Money) => {
  const shares = equalShares(amountsOf(line).total, names.length, money);
  return {
    splitGuests: names.map((name, index) => newGuest(name, shares[index])),
    splitSourceKey: line.key,
    splitPayments: [],
  };
};

export const sharedLine = ({ cartItems, splitSourceKey }: PosTab) =>
  cartItems.find(line => line.key === splitSourceKey);

export const isShared = ({ splitGuests, splitSourceKey }: PosTab, line: CartLine) =>
  splitGuests.length > 0 && splitSourceKey === line.key;

export const guestPaidAmount = ({ payments }: SplitGuest) => sumOf(payments);

/** What a person still has to pay. Nobody knows while the share cannot be read. */
export function guestBalance(guest: SplitGuest): number | undefined {
  const share = readAmount(guest.amount);
  return share === undefined ? undefined : Math.max(0, roundMoney(share - guestPaidAmount(guest)));
}

export const isPending = (guest: SplitGuest) => {
  const balance = guestBalance(guest);
  return guest.payments.length === 0 || balance === undefined || isOpen(balance);
};

/** Money that would be forgotten with the persons who have paid it. */
export const hasGuestPayments = ({ splitGuests }: PosTab) =>
  splitGuests.some(({ payments }) => payments.length > 0);

export const pendingGuests = ({ splitGuests }: Pick<PosTab, 'splitGuests'>) => splitGuests.filter(isPending);

/** Nobody pays more than the share. Without an amount, the person pays all that is left of it. */
export function addGuestPayment(
  guest: SplitGuest,
  payment_method_id: number,
  amount = Number.POSITIVE_INFINITY,
): SplitGuest {
  const balance = guestBalance(guest);
  if (balance === undefined) return guest;
  const payment = { id: newId(), payment_method_id, amount: Math.min(amount, balance) };
  return { ...guest, payments: [...guest.payments, payment] };
}

export const markPendingGuestsPaid = (guests: readonly SplitGuest[], payment_method_id: number) =>
  guests.map(guest => (isPending(guest) ? addGuestPayment(guest, payment_method_id) : guest));

/** The others who have not paid yet take over the share. Undefined when there is nobody who could. */
export function removeSplitGuest(
  guests: readonly SplitGuest[],
  gone: SplitGuest,
  money: Money,
): SplitGuest[] | undefined {
  const others = guests.filter(guest => guest !== gone);
  const left = readAmount(gone.amount);
  if (!left || others.length === 0) return others;
  const heirs = others.filter(guest => isPending(guest) && guestBalance(guest) !== undefined);
  if (heirs.length === 0) return undefined;
  const parts = equalShares(left, heirs.length, money);
  return others.map(guest => {
    const share = readAmount(guest.amount);
    const part = parts[heirs.indexOf(guest)];
    return share === undefined || part === undefined
      ? guest
      : { ...guest, amount: writeAmount(share + part) };
  });
}

/** All that a saved sale tells of its persons. */
export function splitNote(tab: PosTab): string {
  const { length } = tab.splitGuests;
  return length > 0
    ? `Producto repartido entre ${length} ${length === 1 ? 'persona' : 'personas'}: ${sharedLine(tab)?.product.name}`
    : '';
}
