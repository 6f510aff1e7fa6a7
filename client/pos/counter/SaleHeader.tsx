import { ArrowLeft, LayoutGrid, Plus, Wallet, X } from 'lucide-react';
import { ReloadButton } from '../../shell/start/ReloadButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import type { Cart } from '../cart/useCart.ts';
import { useWayBack } from '../useWayBack.ts';

interface SaleHeaderProps {
  tabs: SaleTabs;
  cart: Cart;
  showsTabs: boolean;
  onShowTabs: (shows: boolean) => void;
  isRegisterOpen: boolean;
  onRegister: () => void;
}

export function SaleHeader(props: SaleHeaderProps) {
  const { tabs, cart, showsTabs, onShowTabs, isRegisterOpen, onRegister } = props;
  const { t } = useTexts();
  const goBack = useWayBack();
  const addTab = () => {
    tabs.add();
    onShowTabs(true);
  };
  const register = t(isRegisterOpen ? 'register.close' : 'register.open');
  return (
    <header className="sale-bar">
      <IconButton icon={ArrowLeft} label={t('sale.back')} onClick={goBack} />
      <h1 className="title">{t('sale.title')}</h1>
      <ReloadButton />
      <Button kind="quiet" icon={LayoutGrid} aria-pressed={showsTabs} onClick={() => onShowTabs(!showsTabs)}>
        <span className="word">{t(showsTabs ? 'sale.hideTabs' : 'sale.tabs')}</span>
        <span className="count">{tabs.tabs.length}</span>
      </Button>
      <Button kind="quiet" icon={Plus} aria-label={t('sale.newTab')} onClick={addTab}>
        <span className="word">{t('sale.tab')}</span>
      </Button>
      <Button
        kind="quiet"
        tone={isRegisterOpen ? 'warn' : 'good'}
        icon={Wallet}
        aria-label={register}
        onClick={onRegister}
      >
        <span className="word">{register}</span>
      </Button>
      <Button
        kind="quiet"
        tone="bad"
        icon={X}
        aria-label={t('sale.clear')}
        disabled={!cart.clear}
        // On a phone it is a bare cross beside the register, and one touch would cost the whole order.
        onClick={() => window.confirm(t('sale.clearNote')) && cart.clear?.()}
      >
        <span className="word">{t('sale.clear')}</span>
      </Button>
    </header>
  );
}
