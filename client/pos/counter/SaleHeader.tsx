import { ArrowLeft, LayoutGrid, Plus, Wallet, X } from 'lucide-react';
import { ReloadButton } from '../../shell/start/ReloadButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { useWayBack } from '../useWayBack.ts';

interface SaleHeaderProps {
  accounts: number;
  showsTabs: boolean;
  isRegisterOpen: boolean;
  onToggleTabs: () => void;
  onAddTab: () => void;
  onRegister: () => void;
  /** None while there is nothing that could be cleared. */
  onClear: (() => void) | undefined;
}

export function SaleHeader(props: SaleHeaderProps) {
  const { accounts, showsTabs, isRegisterOpen, onToggleTabs, onAddTab, onRegister, onClear } = props;
  const { t } = useTexts();
  const goBack = useWayBack();
  const register = t(isRegisterOpen ? 'register.close' : 'register.open');
  return (
    <header className="sale-bar">
      <IconButton icon={ArrowLeft} label={t('sale.back')} onClick={goBack} />
      <h1 className="title">{t('sale.title')}</h1>
      <ReloadButton />
      <Button kind="quiet" icon={LayoutGrid} aria-pressed={showsTabs} onClick={onToggleTabs}>
        <span className="word">{t(showsTabs ? 'sale.hideTabs' : 'sale.tabs')}</span>
        <span className="count">{accounts}</span>
      </Button>
      <Button kind="quiet" icon={Plus} aria-label={t('sale.newTab')} onClick={onAddTab}>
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
        disabled={!onClear}
        // On a phone it is a bare cross beside the register, and one touch would cost the whole order.
        onClick={() => window.confirm(t('sale.clearNote')) && onClear?.()}
      >
        <span className="word">{t('sale.clear')}</span>
      </Button>
    </header>
  );
}
