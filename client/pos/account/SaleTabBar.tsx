import { Pencil, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useSentFor } from '../../shell/sending/sent.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { addedGoods, hasData, type PosTab } from '../bill/posTab.ts';
import { guestsPaid } from '../bill/splitGuests.ts';
import type { SaleTabs } from './useSaleTabs.ts';
import './account.css';

type SaleTabBarProps = SaleTabs & { mayDecrease: boolean };

/** The accounts that are open at the counter. */
export const SaleTabBar = (props: SaleTabBarProps) => (
  <ul className="sale-tabs">
    {props.tabs.map(tab => (
      <SaleTabChip key={tab.id} {...props} tab={tab} />
    ))}
  </ul>
);

function SaleTabChip(props: SaleTabBarProps & { tab: PosTab }) {
  const { tab, active, show, edit, close, mayDecrease } = props;
  const isActive = tab.id === active.id;
  const isSent = useSentFor(tab.id) !== undefined;
  const { t } = useTexts();
  /** With the account goes all that stands on it, so what keeps a line from being taken out keeps the account. */
  const end = () => {
    const refuse = (reason: 'guestsHavePaid' | 'mayNotDecrease') =>
      toastService.error(t('sale.keepsTab'), t(`sale.${reason}`));
    if (guestsPaid(tab) > 0) return refuse('guestsHavePaid');
    if (!mayDecrease && addedGoods(tab).length > 0) return refuse('mayNotDecrease');
    // The accounts move when another window ends one, also under the finger.
    if (!hasData(tab) || window.confirm(`${tab.name}: ${t('sale.closeTabNote')}`)) close(tab.id);
  };
  const rename = () => {
    const name = window.prompt(t('sale.tabName'), tab.name)?.trim();
    if (name) edit(now => ({ ...now, name }), tab.id);
  };
  // A new account stands at the end, where a long row is cut off.
  const chip = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer name or another badge widens it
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
        onClick={end}
      >
        <X aria-hidden className="small" />
      </button>
    </li>
  );
}
