import { useState } from 'react';
import type { SessionMethod } from '../../operations/openRegister.ts';
import type { CartLine } from '../bill/cart.ts';
import type { PosTab } from '../bill/posTab.ts';
import { isShared } from '../bill/splitGuests.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import { SplitProductDialog } from './SplitProductDialog.tsx';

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
