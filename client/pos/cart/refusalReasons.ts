import type { Bill } from '../bill/bill.ts';
import { amountsOf, type CartLine, exceedsStock, fitsStep } from '../bill/cart.ts';
import { isShared, totalPaidByGuests } from '../bill/splitGuests.ts';

/** Text key of the reason why a line cannot be changed. */
export type RefusalReason = NonNullable<ReturnType<typeof refusalReasonOf>>;

/**
 * Checks a change of a line. Returns the reason why it is refused; undefined if it is allowed. A quantity of 0 removes
 * the line. The buttons that offer a change use the same check.
 */
export function refusalReasonOf(bill: Bill, line: CartLine, values: Partial<CartLine>, mayDecrease: boolean) {
  const next = { ...line, ...values };
  const { quantity } = next;
  // The quantity that a saved sale has sold cannot be removed.
  if (quantity < (line.restored_quantity ?? 0)) return quantity > 0 ? 'keepsMinimum' : 'keepsLine';
  if (quantity < line.quantity && !mayDecrease) return 'mayNotDecrease';
  // A shared line cannot cost less than its guests have already paid for it.
  if (isShared(bill, line) && amountsOf(next).total < totalPaidByGuests(bill)) return 'guestsHavePaid';
  if (quantity !== line.quantity && !fitsStep(next)) return 'breaksStep';
  // Only an increase is refused: if other terminals have sold the stock, a reduction helps to solve the shortage.
  return quantity > line.quantity && exceedsStock(next) ? 'quantityNeeds' : undefined;
}
