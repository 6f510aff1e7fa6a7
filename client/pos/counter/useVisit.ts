import { useLayoutEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { isNewVisit } from '../../shell/ui/dialogHistory.ts';
import { avoidSharedAccount } from '../account/avoidSharedAccount.ts';
import { selectForVisit } from '../account/selection.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { rememberTill } from '../till.ts';

/**
 * Selects the account for which the sale screen was opened (`forAccount`), or else an order to continue. Returns the order
 * that the window would continue if another one did not show it, until another account is selected here.
 */
export function useVisit({ accounts, all: tabs, active }: SaleTabs, terminalId: string) {
  const { key, state } = useLocation();
  const accountId: string = state?.accountId ?? '';
  /** Order that was left to another window, and the account that was selected instead. */
  const [left, setLeft] = useState({ orderId: '', nextId: '' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit has its own key
  useLayoutEffect(() => {
    if (!accountId) rememberTill(terminalId);
    const isNew = isNewVisit();
    if (isNew) accounts.change(current => selectForVisit(current, accountId));
    return avoidSharedAccount(accounts, isNew && !accountId, orderId =>
      setLeft({ orderId, nextId: accounts.get().activeTabId }),
    );
  }, [accounts, key]);
  return left.nextId === active.id ? tabs.find(({ id }) => id === left.orderId) : undefined;
}
