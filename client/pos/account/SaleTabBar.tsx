import { Pencil, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { addedGoods, hasData, type PosTab } from '../bill/posTab.ts';
import { totalPaidByGuests } from '../bill/splitGuests.ts';
import type { SaleTabs } from './useSaleTabs.ts';
import './account.css';

type SaleTabBarProps = SaleTabs & { mayDecrease: boolean };

/** Tabs of the open accounts. */
export const SaleTabBar = (props: SaleTabBarProps) => (
  <ul className="sale-tabs">
    {props.all.map(tab => (
      <SaleTabChip key={tab.id} {...props} tab={tab} />
    ))}
  </ul>
);

function SaleTabChip(props: SaleTabBarProps & { tab: PosTab }) {
  const { tab, active, show, edit, close, mayDecrease } = props;
  const isActive = tab.id === active.id;
  const isSent = useAccountEntry(tab.id) !== undefined;
  const { t } = useTexts();
  /** Deletes the account with its lines. Refused for the same reasons as removing a line. */
  const closeAccount = () => {
    const refuse = (reason: 'guestsHavePaid' | 'mayNotDecrease') =>
      toastService.error(t('sale.keepsTab'), t(`sale.${reason}`));
    if (totalPaidByGuests(tab) > 0) return refuse('guestsHavePaid');
    if (!mayDecrease && addedGoods(tab).length > 0) return refuse('mayNotDecrease');
    // Asks with the account's name: tabs move when another window closes one, perhaps just before the press.
    if (!hasData(tab) || window.confirm(`${tab.name}: ${t('sale.closeTabNote')}`)) close(tab.id);
  };
  const rename = () => {
    const name = window.prompt(t('sale.tabName'), tab.name)?.trim();
    if (name) edit(now => ({ ...now, name }), tab.id);
  };
  // Scrolls to the selected tab: that of a new account is the last one, which may be out of view.
  const chip = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: name and badges change the width of the tab
  useEffect(() => {
    if (isActive) chip.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isActive, tab.name, tab.splitGuests.length]);
  return (
    <li ref={chip}>
      <button type="button" aria-current={isActive || undefined} onClick={() => show(tab.id)}>
        <span className="name one-line">{tab.name}</span>
        {tab.splitGuests.length > 0 && <Badge>{t('sale.divided')}</Badge>}
        {tab.restoreMovement && <Badge>{t('sale.edited')}</Badge>}
      </button>
      <button
        type="button"
        aria-label={t('sale.renameTab')}
        title={t('sale.renameTab')}
        disabled={isSent}
        onClick={rename}
      >
        <Pencil aria-hidden className="small" />
      </button>
      <button
        type="button"
        aria-label={t('sale.closeTab')}
        title={t('common.close')}
        disabled={isSent}
        onClick={closeAccount}
      >
        <X aria-hidden className="small" />
      </button>
    </li>
  );
}
