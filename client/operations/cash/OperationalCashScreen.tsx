/*
 * Lets the user pick a terminal and shows its operational cash below. Nothing is selected until
 * both the terminals and their open cycles are read; then the stored choice or a default applies.
 * The choice lives in state and is copied to the storage of the window. Both the cash part and the
 * access button are keyed by terminal, so a switch remounts them and no half-filled form or open
 * dialog carries over to another terminal.
 */
import { KeyRound, MonitorSmartphone } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import { useChoices } from '../../shell/records/choices.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { userKeyOf, useSession } from '../../shell/session/session.ts';
import { readOfWindow, storeForWindow } from '../../shell/storage.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Options } from '../../shell/ui/Field.tsx';
import { Empty, LoadingOrFailureCard, Notice } from '../../shell/ui/Signs.tsx';
import { TerminalAccessDialog } from '../TerminalAccessDialog.tsx';
import type { Terminal } from '../terminalTypes.ts';
import { CASH_ACCESS_OPTIONS } from './cashAccessOptions.ts';
import type { TerminalWithCycle } from './fundTypes.ts';
import { CYCLES_PATH } from './operationalCash.ts';
import { TerminalCash } from './TerminalCash.tsx';
import './cash.css';

/** Operational cash of the selected terminal. */
export default function OperationalCashScreen() {
  const { t } = useTexts();
  const [chosen, choose] = useChosenTerminal();
  const terminals = useChoices<Terminal>('/pos-terminals');
  const cycles = useApiQuery<TerminalWithCycle[]>(`${CYCLES_PATH}/terminals`);
  // The first of the two queries that has no data yet. Its loading or failure card is shown, and
  // it is undefined once both are read.
  const unread = [terminals, cycles].find(({ data }) => !data);
  // Stays empty until the cycles are known too. Otherwise the first terminal would become the
  // default, and be kept, before one with an open cycle could be preferred.
  const all = unread ? [] : (terminals.data ?? []);
  // Keeps the order of the terminals, and drops cycles at terminals that are not among the user's
  // choices.
  const withCycle = all.filter(each => cycles.data?.some(cycle => cycle.terminal_id === each.terminal_id));
  // Ids are compared as text, since the select and the storage hold strings. Example: with
  // terminals 3, 5 and 8 and a cycle at 5, a choice of '8' gives 8, while '' or an id that is gone
  // gives 5. Without any cycle, it would be 3.
  const terminal = all.find(({ terminal_id }) => String(terminal_id) === chosen) ?? withCycle[0] ?? all[0];
  // Keeps the default terminal: after a refetch, another one can be first, and would receive the money.
  if (terminal && String(terminal.terminal_id) !== chosen) choose(String(terminal.terminal_id));

  return (
    <>
      <section className="card">
        <CardHead
          className="cash-head"
          title={t('operationalCash.title')}
          note={t('operationalCash.note')}
          tools={
            terminal && (
              <>
                <select
                  className="input"
                  aria-label={t('operationalCash.terminal')}
                  value={terminal.terminal_id}
                  onChange={event => choose(event.target.value)}
                >
                  <Options of={all.map(each => [each.terminal_id, each.display_name])} />
                </select>
                <AccessButton key={terminal.terminal_id} terminal={terminal} />
              </>
            )
          }
        />
        {unread && <LoadingOrFailureCard of={unread} />}
        {!unread && !terminal && <NoTerminals />}
      </section>
      {terminal && (
        <TerminalCash key={terminal.terminal_id} terminal={terminal}>
          {withCycle.map(({ terminal_id, display_name }) => (
            <Notice key={terminal_id} tone="brand">
              <div className="marks">
                {t('operationalCash.openAt', { terminal: display_name })}
                <Button
                  aria-label={`${t('common.view')} ${display_name}`}
                  onClick={() => choose(String(terminal_id))}
                >
                  {t('common.view')}
                </Button>
              </div>
            </Notice>
          ))}
        </TerminalCash>
      )}
    </>
  );
}

/** Id of the selected terminal. The window keeps it for the user, who would otherwise record money at the first one. */
function useChosenTerminal() {
  // The user is part of the key, so that users who share a window do not take over each other's
  // terminal.
  const key = `cash-terminal:${userKeyOf(useSession()?.user)}`;
  // The storage is read for the first render only; afterwards the state leads. An empty string
  // means that nothing is chosen yet and matches no id.
  const [chosen, choose] = useState(() => readOfWindow(key) ?? '');
  useEffect(() => storeForWindow(key, chosen), [key, chosen]);
  return [chosen, choose] as const;
}

function NoTerminals() {
  const { t } = useTexts();
  // Decides between two messages: who may create terminals gets a link to do so, anybody else only
  // reads that there are none for them.
  const mayAdd = usePermissions().hasPermission('posTerminals', 'create');
  return (
    <Empty
      icon={MonitorSmartphone}
      title={t(mayAdd ? 'operationalCash.noTerminals' : 'posTerminals.noTerminals')}
      action={
        mayAdd && (
          <Link className="button primary" to="/pos-terminals">
            {t('operationalCash.toTerminals')}
          </Link>
        )
      }
    >
      {t(mayAdd ? 'operationalCash.noTerminalsNote' : 'posTerminals.noneForYou')}
    </Empty>
  );
}

/** Button to edit the rights of users, for users who may manage them. */
function AccessButton({ terminal }: { terminal: Terminal }) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  // The dialog is mounted only while this is true, so each opening starts with fresh state.
  const [isOpen, setOpen] = useState(false);
  // Both rights on users are required, and the right to update cycles on top of them. The check
  // comes after the hooks, which have to run in the same order on each render.
  const managesUsers = ['read', 'update'].every(action => hasPermission('users', action));
  if (!managesUsers || !hasPermission('posOperationalCycles', 'update')) return null;
  return (
    <>
      <IconButton
        icon={KeyRound}
        label={t('operationalCash.configureAccess')}
        title={t('operationalCash.configureAccessShort')}
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <TerminalAccessDialog
          terminal={terminal}
          access={CASH_ACCESS_OPTIONS}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
