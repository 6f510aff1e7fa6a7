import { useState } from 'react';
import type { BillDialogProps } from '../bill/bill.ts';
import type { CartLine } from '../bill/cart.ts';
import { isShared } from '../bill/splitGuests.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import { SplitProductDialog } from './SplitProductDialog.tsx';

interface SplitBillProps extends BillDialogProps {
  line: CartLine;
}

/** Shares a line of the bill among persons, and then takes their money. */
export function SplitBill({ line, ...props }: SplitBillProps) {
  const [hasGuests, setHasGuests] = useState(() => isShared(props.bill, line));
  return hasGuests ? (
    <SplitGuestsDialog {...props} />
  ) : (
    <SplitProductDialog {...props} line={line} onDone={() => setHasGuests(true)} />
  );
}
