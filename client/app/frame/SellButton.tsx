import { ChevronDown, ShoppingCart } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { goToSaleScreen, nameOfTerminal, saleScreenAddress } from '../../operations/openSaleScreen.ts';
import type { Terminal } from '../../operations/terminalTypes.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { withTimeout } from '../../shell/start/desktopBridge.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { isDialogOpen } from '../../shell/ui/dialogHistory.ts';
import '../../shell/ui/menu.css';

/** After this time, the button opens the terminal that is known already. */
const REFRESH_TIMEOUT_MS = 5000;
const ACTIVE_TERMINALS_PATH = '/pos-terminals?limit=100&status=ACTIVE&sortBy=terminal_id&sortOrder=DESC';

/** Opens the sale screen of the only active terminal, or a menu with all of them. */
export function SellButton() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const [isOpen, setOpen] = useState(false);
  const [isRefreshing, setRefreshing] = useState(false);
  const { data: terminals = [], refetch } = useApiQuery<Terminal[]>(ACTIVE_TERMINALS_PATH);
  const open = (terminal: Terminal) => goToSaleScreen(saleScreenAddress(terminal), navigate);
  const choose = ([first, second]: readonly Terminal[]) => {
    if (second) setOpen(true);
    else if (first) open(first);
    else navigate('/pos-terminals');
  };
  const button = { kind: 'soft', icon: ShoppingCart, title: t('layout.goToSale') } as const;
  const label = <span className="word">{t('layout.sell')}</span>;
  if (terminals.length < 2) {
    // Reads the list again: another terminal may have been created since, or the last request may have failed.
    const refreshAndChoose = async () => {
      const { pathname } = location;
      setRefreshing(true);
      const refreshed = terminals.length > 0 ? withTimeout(refetch(), '', REFRESH_TIMEOUT_MS) : refetch();
      const { data = terminals } = (await refreshed.catch(() => undefined)) ?? {};
      setRefreshing(false);
      // The user may have gone on meanwhile, and would lose what was typed since.
      if (location.pathname === pathname && !isDialogOpen()) choose(data);
    };
    return (
      <Button {...button} isBusy={isRefreshing} onClick={refreshAndChoose}>
        {label}
      </Button>
    );
  }
  return (
    <Menu.Root modal={false} open={isOpen} onOpenChange={setOpen}>
      <Menu.Trigger asChild>
        <Button {...button}>
          {label}
          <ChevronDown aria-hidden className="small" />
        </Button>
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Content className="menu" align="end" collisionPadding={8}>
          {terminals.map(terminal => (
            <Menu.Item key={terminal.terminal_id} className="button quiet" onSelect={() => open(terminal)}>
              <span>
                {nameOfTerminal(terminal)}
                {terminal.location && <span className="note">{terminal.location.name}</span>}
              </span>
            </Menu.Item>
          ))}
        </Menu.Content>
      </Menu.Portal>
    </Menu.Root>
  );
}
