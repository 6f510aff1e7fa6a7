import { Pencil, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { addedGoods, hasData, type PosTab } from '../bill/posTab.ts';
import { guestsPaid } from '../bill/splitGuests.ts';
import type { SaleTabs } from './useSaleTabs.ts';
import './account.css';

interface SaleTabBarProps extends SaleTabs {
  mayDecrease: boolean;
}

/** The accounts that are open at the counter. */
export function SaleTabBar({ tabs, active, show, update, close, mayDecrease }: SaleTabBarProps) {
  return (
    <ul className="sale-tabs">
      {tabs.map(tab => (
        <SaleTabChip
          key={tab.id}
          tab={tab}
          isActive={tab.id === active.id}
          mayDecrease={mayDecrease}
          onShow={() => show(tab.id)}
          onRename={name => update(tab.id, { name })}
          onClose={() => close(tab.id)}
        />
      ))}
    </ul>
  );
}

interface SaleTabChipProps {
  tab: PosTab;
  isActive: boolean;
  mayDecrease: boolean;
  onShow: () => void;
  onRename: (name: string) => void;
  onClose: () => void;
}

function SaleTabChip({ tab, isActive, mayDecrease, onShow, onRename, onClose }: SaleTabChipProps) {
  const { t } = useTexts();
  /** With the account goes all that stands on it, so what keeps a line from being taken out keeps the account. */
  const close = () => {
    const refuse = (reason: 'guestsHavePaid' | 'mayNotDecrease') =>
      toastService.error(t('sale.keepsTab'), t(`sale.${reason}`));
    if (guestsPaid(tab) > 0) return refuse('guestsHavePaid');
    if (!mayDecrease && addedGoods(tab).length > 0) return refuse('mayNotDecrease');
    if (!hasData(tab) || window.confirm(t('sale.closeTabNote'))) onClose();
  };
  const rename = () => {
    const name = window.prompt(t('sale.tabName'), tab.name)?.trim();
    if (name) onRename(name);
  };
  // A new account stands at the end, where a long row is cut off.
  const chip = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer name or another badge widens it
  useEffect(() => {
    if (isActive) chip.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isActive, tab.name, tab.splitGuests.length]);
  return (
    <li ref={chip}>
      <button type="button" aria-current={isActive || undefined} onClick={onShow}>
        <span className="name">{tab.name}</span>
        {tab.splitGuests.length > 0 && <Badge>{t('sale.divided')}</Badge>}
        {tab.restoreMovement && <Badge>{t('sale.edited')}</Badge>}
      </button>
      <button type="button" aria-label={t('sale.renameTab')} onClick={rename}>
        <Pencil aria-hidden className="small" />
      </button>
      <button
        type="button"
        aria-label={t('sale.closeTab')}
        disabled={tab.attempt !== undefined}
        onClick={close}
      >
        <X aria-hidden className="small" />
      </button>
    </li>
  );
}
