import { useQuery } from '@tanstack/react-query';
import { KeyRound, MonitorSmartphone, Pencil, Plus, ShoppingCart, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { request } from '../shell/api.ts';
import { useSettings } from '../shell/companySettings.ts';
import { formatMoney } from '../shell/formatting.ts';
import { useChange, useList } from '../shell/lists.ts';
import { usePermissions } from '../shell/permissions.ts';
import type { Terminal } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { ConfirmationDialog } from '../shell/ui/Dialog.tsx';
import { ListCard, SearchBox } from '../shell/ui/ListCard.tsx';
import { Badge, Empty, Failure, Skeleton } from '../shell/ui/Signs.tsx';
import { openSaleScreen } from './openSaleScreen.ts';
import { PosTerminalAccessDialog } from './PosTerminalAccessDialog.tsx';
import { PosTerminalModal } from './PosTerminalModal.tsx';
import './terminals.css';

const PATH = '/pos-terminals';
type Open = { dialog: 'edit' | 'access' | 'remove'; terminal?: Terminal };

export default function PosTerminalsScreen() {
  const { t } = useTexts();
  const [open, setOpen] = useState<Open>();
  const rights = useRights('posTerminals');
  const { rows, ...list } = useList<Terminal>(PATH, { parameters: { sortBy: 'terminal_id' }, pageSize: 12 });
  const close = () => setOpen(undefined);
  const removal = useChange({
    change: ({ terminal_id }: Terminal) => request(`${PATH}/${terminal_id}`, { method: 'DELETE' }),
    refreshes: [PATH],
    done: t('posTerminals.deleteSuccess'),
    onDone: close,
  });
  const addButton = rights.create && (
    <Button
      kind="primary"
      icon={Plus}
      aria-label={t('posTerminals.addTerminal')}
      onClick={() => setOpen({ dialog: 'edit' })}
    >
      <span className="word">{t('posTerminals.addTerminal')}</span>
    </Button>
  );

  return (
    <ListCard
      title={t('posTerminals.title')}
      noun={t('posTerminals.terminals')}
      list={list}
      action={addButton}
      tools={<SearchBox search={list.search} label={t('posTerminals.searchPlaceholder')} />}
    >
      {!rows.data && rows.error && (
        <Failure message={rows.error.message} isRetrying={rows.isFetching} onRetry={() => rows.refetch()} />
      )}
      {rows.data?.length === 0 && (
        <Empty
          icon={MonitorSmartphone}
          title={t(list.search.text ? 'posTerminals.noTerminalsSearch' : 'posTerminals.noTerminals')}
          action={!list.search.text && addButton}
        >
          {!list.search.text && t('posTerminals.emptyNote')}
        </Empty>
      )}
      <ul className="terminals" aria-busy={rows.isPending}>
        {rows.isPending &&
          [1, 2, 3].map(key => (
            <li key={key}>
              <Skeleton width="60%" />
              <Skeleton width="40%" />
            </li>
          ))}
        {rows.data?.toSorted(activeFirst).map(terminal => (
          <TerminalCard
            key={terminal.terminal_id}
            terminal={terminal}
            rights={rights}
            onOpen={dialog => setOpen({ dialog, terminal })}
          />
        ))}
      </ul>
      {open?.dialog === 'edit' && <PosTerminalModal id={open.terminal?.terminal_id} onClose={close} />}
      {open?.dialog === 'access' && open.terminal && (
        <PosTerminalAccessDialog terminal={open.terminal} onClose={close} />
      )}
      <ConfirmationDialog
        title={t('posTerminals.deleteConfirmTitle')}
        action={t('common.delete')}
        isOpen={open?.dialog === 'remove'}
        isBusy={removal.isPending}
        onClose={close}
        onConfirm={() => open?.terminal && removal.mutate(open.terminal)}
      >
        {t('posTerminals.deleteConfirmDesc', { name: open?.terminal?.terminal_name })}
      </ConfirmationDialog>
    </ListCard>
  );
}

const activeFirst = (a: Terminal, b: Terminal) =>
  a.status.localeCompare(b.status) || b.terminal_id - a.terminal_id;

interface TerminalCardProps {
  terminal: Terminal;
  rights: ReturnType<typeof useRights>;
  onOpen: (dialog: Open['dialog']) => void;
}

function TerminalCard({ terminal, rights, onOpen }: TerminalCardProps) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const { terminal_name, location, status } = terminal;
  const isActive = status === 'ACTIVE';
  return (
    <li>
      <div>
        <Badge tone={isActive ? 'good' : undefined}>
          {t(isActive ? 'posTerminals.active' : 'posTerminals.inactive')}
        </Badge>
        <h2>{terminal_name}</h2>
        <p className="note">{location?.name ?? t('posTerminals.noLocation')}</p>
        {location?.address && <p className="note">{location.address}</p>}
      </div>
      <OpenSessionSales terminal={terminal} />
      <div className="terminal-actions">
        <Button
          kind="soft"
          icon={ShoppingCart}
          disabled={!isActive}
          title={isActive ? undefined : t('posTerminals.loginDisabled')}
          onClick={() => openSaleScreen(terminal)}
        >
          {t('posTerminals.login')}
        </Button>
        {rights.update && (
          <IconButton icon={Pencil} label={t('common.edit')} onClick={() => onOpen('edit')} />
        )}
        {rights.update && hasPermission('users', 'update') && (
          <IconButton icon={KeyRound} label={t('posTerminals.access')} onClick={() => onOpen('access')} />
        )}
        {rights.delete && (
          <IconButton icon={Trash2} label={t('common.delete')} onClick={() => onOpen('remove')} />
        )}
      </div>
    </li>
  );
}

/** What the open register has sold so far. */
function OpenSessionSales({ terminal: { terminal_id } }: { terminal: Terminal }) {
  const { t } = useTexts();
  const { currency } = useSettings();
  const { data, isError } = useQuery({
    queryKey: ['/pos-cash/sessions', 'sales', terminal_id],
    queryFn: async () => {
      const open = await request<{ session_id: number } | null>(
        `/pos-cash/sessions/open?terminal_id=${terminal_id}`,
      );
      if (!open.data) return { amount: undefined };
      const summary = await request<{ totals: { net_sales_amount: number } }>(
        `/pos-cash/sessions/${open.data.session_id}`,
      );
      return { amount: summary.data.totals.net_sales_amount };
    },
    staleTime: 15_000,
    refetchInterval: 30_000,
  });
  const figure =
    data?.amount === undefined ? t('posTerminals.noSession') : formatMoney(data.amount, currency);
  return (
    <dl>
      <dt className="note">{t('posTerminals.sales')}</dt>
      <dd>{isError ? t('posTerminals.unknownSales') : data ? figure : '…'}</dd>
    </dl>
  );
}
