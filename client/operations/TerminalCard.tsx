/*
 * Shows one terminal with its status, location, current sales and the actions open to the user.
 * Editing, access and removal are only reported through `onOpen`, and the parent shows the dialog;
 * the sale screen is opened directly from here. The sales figure is fetched by a component of its
 * own, so a slow or failed request does not hold up the rest of the card.
 */
import { useQuery } from '@tanstack/react-query';
import { KeyRound, Pencil, ShoppingCart, Trash2 } from 'lucide-react';
import { useMoney } from '../shell/session/companySettings.ts';
import { usePermissions } from '../shell/session/permissions.ts';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Badge } from '../shell/ui/Signs.tsx';
import { readOpenRegister } from './openRegister.ts';
import { openSaleScreen } from './openSaleScreen.ts';
import type { Terminal } from './terminalTypes.ts';

interface TerminalCardProps {
  terminal: Terminal;
  rights: ReturnType<typeof useRights>;
  onOpen: (dialog: 'edit' | 'access' | 'remove') => void;
}

export function TerminalCard({ terminal, rights, onOpen }: TerminalCardProps) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  // Both rights are needed, because the access dialog changes what users may do at a terminal.
  const managesStaff = useRights('posTerminals').update && hasPermission('users', 'update');
  const { terminal_name, location, status } = terminal;
  // Any status other than exactly 'ACTIVE' is treated as inactive, which also disables the sale
  // button.
  const isActive = status === 'ACTIVE';
  /** Why the user cannot open the sale screen. */
  const obstacle = [
    !isActive && t('posTerminals.loginDisabled'),
    !hasPermission('posOrders', 'read') && t('posTerminals.mayNotSeeSales'),
  ].find(Boolean);
  // Only the first obstacle is shown: at an inactive terminal, a user who also lacks the
  // permission to read orders sees just the text about the terminal. It appears below the buttons
  // as well as in the title of the disabled one.
  return (
    <li className="stack">
      <div>
        <Badge tone={isActive ? 'good' : undefined}>
          {t(isActive ? 'posTerminals.active' : 'posTerminals.inactive')}
        </Badge>
        <h2>{terminal_name}</h2>
        <p className="note">{location?.name ?? t('posTerminals.noLocation')}</p>
        {location?.address && <p className="note">{location.address}</p>}
      </div>
      <OpenSessionSales terminal={terminal} />
      <fieldset className="terminal-actions" aria-label={terminal_name}>
        <Button
          kind="soft"
          icon={ShoppingCart}
          disabled={Boolean(obstacle)}
          aria-label={`${t('posTerminals.login')}: ${terminal_name}`}
          title={obstacle || t('posTerminals.login')}
          onClick={() => openSaleScreen(terminal)}
        >
          {t('posTerminals.login')}
        </Button>
        {rights.update && (
          <IconButton icon={Pencil} label={t('common.edit')} onClick={() => onOpen('edit')} />
        )}
        {managesStaff && (
          <IconButton icon={KeyRound} label={t('posTerminals.access')} onClick={() => onOpen('access')} />
        )}
        {rights.delete && (
          <IconButton icon={Trash2} label={t('common.delete')} onClick={() => onOpen('remove')} />
        )}
      </fieldset>
      {obstacle && <p className="note">{obstacle}</p>}
    </li>
  );
}

/** Amount that the open register has received, including payments of older debts. */
function OpenSessionSales({ terminal: { terminal_id } }: { terminal: Terminal }) {
  const { t } = useTexts();
  const money = useMoney();
  // The terminal id in the key gives each card its own cache entry. The figure is fetched again
  // every 30 seconds, and a card mounted within 15 seconds of the last fetch reuses the cached
  // result.
  const { data, isError } = useQuery({
    queryKey: ['/pos-cash/sessions', 'sales', terminal_id],
    queryFn: () => readOpenRegister(terminal_id),
    staleTime: 15_000,
    refetchInterval: 30_000,
  });
  // A loaded result without totals means that there is no session, while undefined data means that
  // the first load is still running and shows dots. An error is tested before both, so after a
  // failed refresh the earlier amount is replaced by the error text.
  const figure = data?.totals ? money(data.totals.net_sales_amount) : t('posTerminals.noSession');
  return (
    <dl>
      <dt className="note">{t('posTerminals.sales')}</dt>
      <dd>{isError ? t('posTerminals.unknownSales') : data === undefined ? '...' : figure}</dd>
    </dl>
  );
}
