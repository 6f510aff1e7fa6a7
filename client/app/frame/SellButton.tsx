import { ChevronDown, ShoppingCart } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { nameOfTerminal, saleScreenAddress } from '../../operations/openSaleScreen.ts';
import type { Terminal } from '../../operations/terminals.ts';
import { useReading } from '../../shell/records/useReading.ts';
import { desktop, inTime } from '../../shell/start/desktop.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import '../../shell/ui/menu.css';

/** How long somebody who could sell waits to hear of another counter, in milliseconds. */
const PATIENCE = 5000;
const ACTIVE = '/pos-terminals?limit=100&status=ACTIVE&sortBy=terminal_id&sortOrder=DESC';

/** Leads to the counter, or asks to which one. */
export function SellButton() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const [isOpen, setOpen] = useState(false);
  const { data: terminals = [], refetch } = useReading<Terminal[]>(ACTIVE);
  const open = (terminal: Terminal) => {
    const address = saleScreenAddress(terminal);
    if (desktop()) window.open(address, '_blank');
    else navigate(address);
  };
  const choose = ([first, second]: readonly Terminal[]) => {
    if (second) setOpen(true);
    else if (first) open(first);
    else navigate('/pos-terminals');
  };
  const button = { kind: 'soft', icon: ShoppingCart, title: t('layout.goToSale') } as const;
  const word = <span className="word">{t('layout.sell')}</span>;
  if (terminals.length < 2) {
    // Somebody may have made another terminal since, or the last question may have failed.
    const ask = async () => {
      const asked = terminals.length > 0 ? inTime(refetch(), '', PATIENCE) : refetch();
      choose((await asked.catch(() => undefined))?.data ?? terminals);
    };
    return (
      <Button {...button} onClick={ask}>
        {word}
      </Button>
    );
  }
  return (
    <Menu.Root modal={false} open={isOpen} onOpenChange={setOpen}>
      <Menu.Trigger asChild>
        <Button {...button}>
          {word}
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
