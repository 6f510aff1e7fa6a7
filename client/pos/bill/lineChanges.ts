import { roundQuantity } from '../../../shared/amounts.ts';
import { linesOf } from './bill.ts';
import { type CartLine, isSameProductAndPrice } from './cart.ts';
import { emptyAccount, type PosTab } from './posTab.ts';

// Changes of the lines of an account. Each applies to its current state, which another window may have changed.

const withLines = (tab: PosTab, cartItems: CartLine[]): PosTab => ({
  ...tab,
  cartItems,
  hasOldPayments: tab.splitPayments.length > 0,
});

/** Changes a line as displayed. Only its difference to the saved sale is stored. */
export function changeLine(tab: PosTab, key: string, values: Partial<CartLine>): PosTab {
  const line = linesOf(tab).find(each => each.key === key);
  if (!line) return tab;
  const next = addedPartOf({ ...line, ...values });
  const { cartItems } = tab;
  const place = cartItems.findIndex(each => each.key === key);
  return withLines(tab, place < 0 ? [...cartItems, next] : cartItems.with(place, next));
}

/** Part of a displayed line that was added to its saved sale. */
export function addedPartOf(whole: CartLine): CartLine {
  const { sold_item_id, restored_quantity, ...line } = whole;
  if (restored_quantity === undefined) return whole;
  const quantity = roundQuantity(line.quantity - restored_quantity);
  return { ...line, key: String(sold_item_id ?? line.key), quantity };
}

/** Adds a line, or increases the quantity of one with the same product and price. */
export function addLine(tab: PosTab, picked: CartLine): PosTab {
  const known = linesOf(tab).find(line => isSameProductAndPrice(line, picked));
  if (known) return changeLine(tab, known.key, { quantity: roundQuantity(known.quantity + picked.quantity) });
  return withLines(tab, [...tab.cartItems, picked]);
}

export function removeLine(tab: PosTab, key: string): PosTab {
  const cartItems = tab.cartItems.filter(line => line.key !== key);
  // Discount and tax of the whole order must not apply to the next one.
  if (cartItems.length === 0) return { ...tab, ...emptyAccount() };
  return { ...withLines(tab, cartItems), ...(tab.splitSourceKey === key && { splitGuests: [] }) };
}
