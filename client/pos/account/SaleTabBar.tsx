import { Pencil, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { hasData, type PosTab } from './posTab.ts';
import type { SaleTabs } from './useSaleTabs.ts';
import './account.css';

/** The accounts that are open at the counter. */
export function SaleTabBar({ tabs, active, show, update, close }: SaleTabs) {
  return (
    <ul className="sale-tabs">
      {tabs.map(tab => (
        <SaleTabChip
          key={tab.id}
          tab={tab}
          isActive={tab.id === active.id}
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
  onShow: () => void;
  onRename: (name: string) => void;
  onClose: () => void;
}

function SaleTabChip({ tab, isActive, onShow, onRename, onClose }: SaleTabChipProps) {
  const { t } = useTexts();
  const rename = () => {
    const name = window.prompt(t('sale.tabName'), tab.name)?.trim();
    if (name) onRename(name);
  };
  // A new account stands at the end, where a long row is cut off.
  const chip = useRef<HTMLLIElement>(null);
  useEffect(() => {
    if (isActive) chip.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isActive]);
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
        onClick={() => {
          if (!hasData(tab) || window.confirm(t('sale.closeTabNote'))) onClose();
        }}
      >
        <X aria-hidden className="small" />
      </button>
    </li>
  );
}
