import type { Bill } from '../bill/bill.ts';
import { amountsOf, type CartLine, fallsShort } from '../bill/cart.ts';
import { guestsPaid, isShared } from '../bill/splitGuests.ts';

/** What keeps a line as it is. */
export type Obstacle = NonNullable<ReturnType<typeof obstacleOf>>;

/**
 * Why a line of the bill cannot get these values. With a quantity of 0 it is taken out. Whatever changes a line asks
 * here, and so do the buttons that offer it.
 */
export function obstacleOf(bill: Bill, line: CartLine, values: Partial<CartLine>, mayDecrease: boolean) {
  const next = { ...line, ...values };
  const { quantity } = next;
  // What a saved sale has sold is not taken out again.
  if (quantity < (line.restored_quantity ?? 0)) return quantity > 0 ? 'keepsMinimum' : 'keepsLine';
  if (quantity < line.quantity && !mayDecrease) return 'mayNotDecrease';
  // Persons who have paid a part of a line can only pay for what it costs.
  if (isShared(bill, line) && amountsOf(next).total < guestsPaid(bill)) return 'guestsHavePaid';
  // Other tills may have sold more than the line leaves: one less is a step towards what there is.
  return quantity > line.quantity && fallsShort(next) ? 'quantityNeeds' : undefined;
}
