import { Pencil, X } from 'lucide-react';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { useTabs } from './posTabsStorage.ts';

/** The accounts that are open at the counter. */
export function SaleTabBar({ tabs, active, show, update, close }: ReturnType<typeof useTabs>) {
  const { t } = useTexts();
  const rename = (id: string, name: string) => {
    const next = window.prompt(t('sale.tabName'), name)?.trim();
    if (next) update(id, { name: next });
  };
  return (
    <ul className="sale-tabs">
      {tabs.map(({ id, name, cartItems, attempt }) => (
        <li key={id}>
          <button type="button" aria-current={id === active.id || undefined} onClick={() => show(id)}>
            {name}
          </button>
          <button type="button" aria-label={t('sale.renameTab')} onClick={() => rename(id, name)}>
            <Pencil aria-hidden className="small" />
          </button>
          <button
            type="button"
            aria-label={t('sale.closeTab')}
            disabled={attempt !== undefined}
            onClick={() => {
              if (cartItems.length === 0 || window.confirm(t('sale.closeTabNote'))) close(id);
            }}
          >
            <X aria-hidden className="small" />
          </button>
        </li>
      ))}
    </ul>
  );
}
