import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { useLeaveConfirmation } from '../../shell/ui/dialogHistory.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { addedGoods } from '../bill/posTab.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { readTill } from '../till.ts';
import { useWayBack } from '../useWayBack.ts';

/**
 * If the window belongs to another till, the sale screen is only for the account for which it was opened (`isOtherTill`),
 * and the user returns from here once it is closed (`isOver`): the money of the next customers would be booked on this
 * terminal.
 */
export function useOtherTill(
  { all: tabs }: SaleTabs,
  terminalId: string,
  terminalState: Pick<TerminalState, 'name'>,
  isBusy: boolean,
) {
  const { t } = useTexts();
  const accountId: string = useLocation().state?.accountId ?? '';
  const goBack = useWayBack('/pos-orders');
  const isOtherTill = accountId !== '' && readTill() !== terminalId;
  const account = tabs.find(({ id }) => id === accountId);
  const isOver = isOtherTill && !isBusy && !account;
  const isSent = useAccountEntry(accountId) !== undefined;
  const mayReturn = !isSent && isOver;
  // Cashiers of this till do not see the accounts of another one, where the goods would stay.
  const leavesGoods = isOtherTill && !isSent && account && addedGoods(account).length > 0;
  const leavingNote = t('sale.leavesGoods', { name: account?.name, till: terminalState.name });
  useLeaveConfirmation(leavesGoods ? () => window.confirm(leavingNote) : undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: returns once
  useEffect(() => {
    if (mayReturn) goBack();
  }, [mayReturn]);
  return { isOtherTill, isOver };
}
