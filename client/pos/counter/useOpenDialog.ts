import { useState } from 'react';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { hasInvalidInput } from '../bill/cart.ts';
import type { CartDialog } from '../cart/useCart.ts';

/** Dialog of the sale screen, with its data. */
export type OpenDialog =
  | { dialog: 'opening' | 'products' | 'checkout' }
  | { dialog: 'closing'; sessionId: number }
  | CartDialog
  | { dialog: 'receipt'; saleId: number; changeDue: number; notice: string };

/**
 * State of the sale screen's dialog, one at a time. The dialog closes if another window has closed or charged its
 * account, because it would otherwise charge the account that is selected next.
 */
export function useOpenDialog({ active, sent }: SaleTabs) {
  const [open, setOpen] = useState<OpenDialog & { accountId: string }>();
  // The dialogs of the register stay open: they notify the cashier themselves (`useCloseWhenDone`).
  const isAboutAccount = open && !['receipt', 'opening', 'closing'].includes(open.dialog);
  const isLineGone = open && 'line' in open && !active.lines.some(({ key }) => key === open.line.key);
  // Another window may have typed an invalid number, which has to be corrected before charging or splitting.
  const hasInvalidNumber =
    open && ['checkout', 'split'].includes(open.dialog) && active.lines.some(hasInvalidInput);
  if (isAboutAccount && (open.accountId !== active.id || sent || isLineGone || hasInvalidNumber))
    setOpen(undefined);
  return {
    open,
    show: (next: OpenDialog) => setOpen({ ...next, accountId: active.id }),
    close: () => setOpen(undefined),
  };
}
