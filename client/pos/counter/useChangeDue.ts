import { useState } from 'react';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { hasData } from '../bill/posTab.ts';

/**
 * Change of the last sale, displayed until the next order begins: the customer may still wait for it when the receipt is
 * closed.
 */
export function useChangeDue({ accounts, active }: SaleTabs) {
  const [change, setChange] = useState({ amount: 0, accountId: '' });
  const hasNextOrder = change.accountId !== active.id || hasData(active);
  if (hasNextOrder && change.amount > 0) setChange({ amount: 0, accountId: '' });
  return {
    amount: change.amount,
    show: (amount: number) => setChange({ amount, accountId: accounts.get().activeTabId }),
  };
}
