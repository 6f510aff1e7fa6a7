import { useQuery } from '@tanstack/react-query';
import { ChevronDown, ShoppingCart } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useNavigate } from 'react-router';
import { saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { request } from '../api.ts';
import type { Terminal } from '../records.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';

/** Leads to the counter, or asks to which one. */
export function SellButton() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const { data: terminals = [] } = useQuery({
    queryKey: ['/pos-terminals', 'active'],
    queryFn: async () => (await request<Terminal[]>('/pos-terminals/dropdown/all?status=ACTIVE')).data,
  });
  const [first, second] = terminals;
  if (!second) {
    return (
      <Button
        kind="soft"
        icon={ShoppingCart}
        onClick={() => navigate(first ? saleScreenAddress(first) : '/pos-terminals')}
      >
        <span className="word">{t('layout.sell')}</span>
      </Button>
    );
  }
  return (
    <Menu.Root>
      <Menu.Trigger asChild>
        <Button kind="soft" icon={ShoppingCart}>
          <span className="word">{t('layout.sell')}</span>
          <ChevronDown aria-hidden className="small" />
        </Button>
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Content className="menu" align="end">
          {terminals.map(terminal => (
            <Menu.Item
              key={terminal.terminal_id}
              className="button quiet"
              onSelect={() => navigate(saleScreenAddress(terminal))}
            >
              {terminal.terminal_name}
            </Menu.Item>
          ))}
        </Menu.Content>
      </Menu.Portal>
    </Menu.Root>
  );
}
