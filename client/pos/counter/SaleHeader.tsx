import { ArrowLeft, LayoutGrid, Plus, Wallet, X } from 'lucide-react';
import { useSession } from '../../shell/session/session.ts';
import { ReloadButton } from '../../shell/start/ReloadButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import type { TabRow } from '../account/SaleTabBar.tsx';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import type { Cart } from '../cart/useCart.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { useWayBack } from '../useWayBack.ts';

interface SaleHeaderProps {
  tabs: SaleTabs;
  cart: Cart;
  tabRow: TabRow;
  onTabRow: (row: TabRow) => void;
  /** True if the screen is open for a single account of another till, without its other accounts. */
  isOtherTill: boolean;
  terminalState: TerminalState;
  onRegister: () => void;
}

export function SaleHeader(props: SaleHeaderProps) {
  const { tabs, cart, tabRow, onTabRow, isOtherTill, terminalState, onRegister } = props;
  const { session, isReady, reading } = terminalState;
  const { t } = useTexts();
  const user = useSession()?.user;
  const goBack = useWayBack();
  const showsTabs = tabRow !== 'hidden';
  const addTab = () => {
    tabs.add();
    onTabRow(showsTabs ? 'shown' : 'openedByNewTab');
  };
  const register = {
    label: t(session ? 'register.close' : 'register.open'),
    tone: session ? 'warn' : 'good',
  } as const;
  return (
    <header className="sale-bar">
      <IconButton icon={ArrowLeft} label={t('sale.back')} onClick={goBack} />
      <h1 className="title one-line">
        {t('sale.title')}{' '}
        <small className="note">
          <span className="two-lines">{terminalState.name && `${terminalState.name} ·`}</span>{' '}
          {/* On a shared till, sales are booked on the user who signed in last. */}
          <span className="one-line">{user?.full_name || user?.username}</span>
        </small>
      </h1>
      <ReloadButton />
      {!isOtherTill && (
        <>
          <Button
            kind="quiet"
            icon={LayoutGrid}
            aria-pressed={showsTabs}
            onClick={() => onTabRow(showsTabs ? 'hidden' : 'shown')}
          >
            <span className="word">{t(showsTabs ? 'sale.hideTabs' : 'sale.tabs')}</span>
            <span className="count">{tabs.all.length}</span>
          </Button>
          <ResponsiveButton kind="quiet" icon={Plus} label={t('sale.newTab')} onClick={addTab}>
            {t('sale.tab')}
          </ResponsiveButton>
        </>
      )}
      <ResponsiveButton
        kind="quiet"
        icon={Wallet}
        // Neutral label until it is known whether the register is open.
        {...(isReady ? register : { label: t('register.columns.name'), isBusy: reading.isFetching })}
        onClick={onRegister}
      />
      <ResponsiveButton
        kind="quiet"
        tone="bad"
        icon={X}
        label={t('sale.clear')}
        disabled={!cart.clear}
        // Asks first: on a phone the button is only a cross beside that of the register, and clears the whole order.
        onClick={() => window.confirm(`${tabs.active.name}: ${t('sale.clearNote')}`) && cart.clear?.()}
      />
    </header>
  );
}
