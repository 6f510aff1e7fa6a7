import { useState } from 'react';
import { shownTabs } from '../account/selection.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import type { PosTab } from '../bill/posTab.ts';

const textOf = ({ id, cartItems }: Pick<PosTab, 'id' | 'cartItems'>) => JSON.stringify([id, cartItems]);

interface Change {
  amount: number;
  /** Name of the account that was charged. */
  account?: string | undefined;
  /** The order that follows, as text. */
  order: string;
}

const NONE: Change = { amount: 0, order: '' };

/**
 * Change of the last sale, displayed until the order that follows is changed: the customer may still wait for it when
 * the receipt is closed.
 */
export function useChangeDue({ accounts, active }: SaleTabs) {
  const [change, setChange] = useState(NONE);
  if (change.amount > 0 && change.order !== textOf(active)) setChange(NONE);
  return {
    amount: change.amount,
    /** Only above the goods of an interrupted order: that customer would otherwise get the change. */
    account: active.lines.length > 0 ? change.account : undefined,
    show(amount: number, account: string | undefined) {
      const state = accounts.get();
      const next = shownTabs(state).find(({ id }) => id === state.activeTabId);
      setChange({ amount, account, order: next ? textOf(next) : '' });
    },
  };
}
