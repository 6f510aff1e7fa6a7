import { useState } from 'react';
import type { SessionMethod } from '../../operations/openRegister.ts';
import type { Bill } from '../bill/bill.ts';
import type { CartLine } from '../bill/cart.ts';
import type { PosTab } from '../bill/posTab.ts';
import { isShared } from '../bill/splitGuests.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import { SplitProductDialog } from './SplitProductDialog.tsx';

interface SplitBillProps {
  line: CartLine;
  bill: Bill;
  methods: readonly SessionMethod[];
  onEdit: (change: (tab: PosTab) => PosTab) => void;
  onClose: () => void;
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
