import { useState } from 'react';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isUnclear } from '../bill/cart.ts';
import type { CartQuestion } from '../cart/useCart.ts';

/** What can open over the counter. */
export type OpenDialog =
  | { dialog: 'opening' | 'products' | 'checkout' }
  | { dialog: 'closing'; sessionId: number }
  | CartQuestion
  | { dialog: 'receipt'; saleId: number; changeDue: number; notice: string };

/**
 * The dialog over the counter, one at a time. It goes when another window has ended what it is about: it would
 * otherwise charge the account that comes in front next.
 */
export function useOpenDialog({ active, sent }: SaleTabs) {
  const [open, setOpen] = useState<OpenDialog & { accountId: string }>();
  // Whoever counts a register is told that somebody was quicker.
  const isAboutAccount = open && !['receipt', 'opening', 'closing'].includes(open.dialog);
  const isLineGone = open && 'line' in open && !active.lines.some(({ key }) => key === open.line.key);
  // Another window may have typed a number that does not count: the order waits until it is corrected.
  const hasToWait = open && ['checkout', 'split'].includes(open.dialog) && active.lines.some(isUnclear);
  if (isAboutAccount && (open.accountId !== active.id || sent || isLineGone || hasToWait)) setOpen(undefined);
  return {
    open,
    show: (next: OpenDialog) => setOpen({ ...next, accountId: active.id }),
    close: () => setOpen(undefined),
  };
}
