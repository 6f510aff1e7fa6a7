import { useOutboxEntries } from '../../shell/outbox/outboxEntries.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { billOf } from '../bill/bill.ts';
import { addedGoods, type PosTab } from '../bill/posTab.ts';
import { totalPaidByGuests } from '../bill/splitGuests.ts';

interface UnsettledAccountsProps {
  terminalId: string;
  /** Open accounts of the terminal. */
  accounts: readonly PosTab[];
}

/** Number of unpaid accounts that are named, the largest ones. More would push the amounts to count out of view. */
const MAX_NAMED = 6;

/** Money that is missing from the sales of a register, because accounts are still open or their charge has no result. */
export function UnsettledAccounts({ terminalId, accounts }: UnsettledAccountsProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { currency } = useSettings();
  const sent = useOutboxEntries().filter(({ account }) => account?.terminalId === terminalId);
  const unanswered = sent.filter(({ fate }) => fate.state !== 'stored').map(({ title }) => title);
  // Guests have put this money into the drawer, but it is in no sale yet.
  const paidByGuests = accounts.reduce((sum, tab) => sum + totalPaidByGuests(tab), 0);
  const unpaid = accounts
    .filter(tab => addedGoods(tab).length > 0 && !sent.some(({ account }) => account?.id === tab.id))
    .map(tab => ({ name: tab.name, amount: Math.max(0, billOf(tab, currency).balance) }))
    .toSorted((a, b) => b.amount - a.amount);
  const named = unpaid
    .slice(0, MAX_NAMED)
    .map(({ name, amount }) => `${name} · ${money(amount)}`)
    .join(', ');
  const count = unpaid.length - MAX_NAMED;
  return (
    <>
      {unpaid.length > 0 && (
        <Notice tone="warn">
          {t('register.unpaid', {
            accounts: count > 0 ? t('register.unpaidMore', { accounts: named, count }) : named,
          })}
        </Notice>
      )}
      {paidByGuests > 0 && (
        <Notice tone="warn">{t('register.paidByGuests', { amount: money(paidByGuests) })}</Notice>
      )}
      {unanswered.length > 0 && (
        <Notice tone="warn">{t('register.unanswered', { accounts: unanswered.join(', ') })}</Notice>
      )}
    </>
  );
}
