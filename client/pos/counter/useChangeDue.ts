import { useState } from 'react';
import { shownTabs } from '../account/selection.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import type { PosTab } from '../bill/posTab.ts';

const textOf = ({ id, cartItems }: Pick<PosTab, 'id' | 'cartItems'>) => JSON.stringify([id, cartItems]);

/**
 * Change of the last sale, displayed until the order that follows is changed: the customer may still wait for it when
 * the receipt is closed.
 */
export function useChangeDue({ accounts, active }: SaleTabs) {
  const [change, setChange] = useState({ amount: 0, order: '' });
  if (change.amount > 0 && change.order !== textOf(active)) setChange({ amount: 0, order: '' });
  return {
    amount: change.amount,
    show(amount: number) {
      const state = accounts.get();
      const next = shownTabs(state).find(({ id }) => id === state.activeTabId);
      setChange({ amount, order: next ? textOf(next) : '' });
    },
  };
}
