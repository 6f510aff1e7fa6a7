import { useEffect, useLayoutEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { isNewVisit, useLeaveConfirmation } from '../../shell/ui/dialogHistory.ts';
import { avoidSharedAccount } from '../account/avoidSharedAccount.ts';
import { selectForVisit } from '../account/selection.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { addedGoods } from '../bill/posTab.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { readTill, rememberTill } from '../till.ts';
import { useWayBack } from '../useWayBack.ts';

/**
 * Selects the account for which the sale screen was opened (`forAccount`). If the window belongs to another till, the
 * screen is only for that account (`isOtherTill`), and the user returns from here once it is closed (`isOver`): the
 * money of the next customers would be booked on this terminal.
 *
 * `openElsewhere` is the order that the window would continue if another one did not show it.
 */
export function useVisit(
  { accounts, all: tabs, active }: SaleTabs,
  terminalId: string,
  terminalState: Pick<TerminalState, 'name'>,
  isBusy: boolean,
) {
  const { t } = useTexts();
  const { key, state } = useLocation();
  const accountId: string = state?.accountId ?? '';
  const goBack = useWayBack('/pos-orders');
  const [left, setLeft] = useState({ accountId: '', nextId: '' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit has its own key
  useLayoutEffect(() => {
    if (!accountId) rememberTill(terminalId);
    const isNew = isNewVisit();
    if (isNew) accounts.change(current => selectForVisit(current, accountId));
    return avoidSharedAccount(accounts, isNew && !accountId, accountId =>
      setLeft({ accountId, nextId: accounts.get().activeTabId }),
    );
  }, [accounts, key]);

  const isOtherTill = accountId !== '' && readTill() !== terminalId;
  const account = tabs.find(({ id }) => id === accountId);
  const isOver = isOtherTill && !isBusy && !account;
  const isSent = useAccountEntry(accountId) !== undefined;
  const mayReturn = !isSent && isOver;
  // Nobody at this till would look for goods on an account of another one.
  const leavesGoods = isOtherTill && !isSent && account && addedGoods(account).length > 0;
  const leavingNote = t('sale.leavesGoods', { name: account?.name, till: terminalState.name });
  useLeaveConfirmation(leavesGoods ? () => window.confirm(leavingNote) : undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: returns once
  useEffect(() => {
    if (mayReturn) goBack();
  }, [mayReturn]);
  const openElsewhere = left.nextId === active.id ? tabs.find(({ id }) => id === left.accountId) : undefined;
  return { isOtherTill, isOver, openElsewhere };
}
