import { useState } from 'react';
import type { ProductChoice } from '../../catalog/records.ts';
import type { Bill } from '../bill/bill.ts';
import type { CartLine } from '../bill/cart.ts';

/** What can open over the counter. */
export type OpenDialog =
  | { dialog: 'opening' | 'products' | 'checkout' }
  | { dialog: 'closing'; sessionId: number }
  | { dialog: 'presentations'; product: ProductChoice }
  | { dialog: 'volume' | 'split'; line: CartLine }
  | { dialog: 'receipt'; saleId: number; changeDue: number; notice: string | undefined };

/**
 * The dialog over the counter, one at a time. It goes when another window has ended what it is about: it would
 * otherwise charge the account that comes in front next.
 */
export function useOpenDialog(account: Bill, isSent: boolean) {
  const [opened, setOpened] = useState<{ open: OpenDialog; accountId: string }>();
  const isOver = ({ open, accountId }: NonNullable<typeof opened>) => {
    // Whoever counts a register is told that somebody was quicker.
    if (['receipt', 'opening', 'closing'].includes(open.dialog)) return false;
    const isLineGone = 'line' in open && !account.lines.some(({ key }) => key === open.line.key);
    return accountId !== account.id || isSent || isLineGone;
  };
  if (opened && isOver(opened)) setOpened(undefined);
  return {
    open: opened?.open,
    show: (open: OpenDialog) => setOpened({ open, accountId: account.id }),
    close: () => setOpened(undefined),
  };
}
