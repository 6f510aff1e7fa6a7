import { useState } from 'react';
import type { PosTab } from '../account/posTab.ts';
import type { CartLine } from '../cart/cart.ts';
import type { SessionMethod } from '../register/register.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import { SplitProductDialog } from './SplitProductDialog.tsx';
import { isShared } from './splitGuests.ts';

interface SplitBillProps {
  line: CartLine;
  tab: PosTab;
  methods: readonly SessionMethod[];
  onChange: (values: Partial<PosTab>) => void;
  onClose: () => void;
}

/** Shares a line of the bill among persons, and then takes their money. */
export function SplitBill({ line, ...bill }: SplitBillProps) {
  const [hasGuests, setHasGuests] = useState(() => isShared(bill.tab, line));
  return hasGuests ? (
    <SplitGuestsDialog {...bill} />
  ) : (
    <SplitProductDialog {...bill} line={line} onDone={() => setHasGuests(true)} />
  );
}
