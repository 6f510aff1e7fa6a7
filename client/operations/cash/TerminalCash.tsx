import { CalendarClock } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Empty, LoadingOrFailureCard } from '../../shell/ui/Signs.tsx';
import type { Terminal } from '../terminalTypes.ts';
import { CycleButton } from './CycleButton.tsx';
import { OperationalCyclePanel } from './OperationalCyclePanel.tsx';
import { useOpenCycle } from './operationalCash.ts';

interface TerminalCashProps {
  terminal: Terminal;
  /** Links to the terminals with an open cycle, shown if this one has none. */
  children: readonly ReactNode[];
}

/** Open operational cycle of a terminal, or a button to start one. */
export function TerminalCash({ terminal, children }: TerminalCashProps) {
  const { t } = useTexts();
  const cash = useOpenCycle(terminal.terminal_id);
  const { actions = [], cycle } = cash.data ?? {};
  if (cycle) {
    // The key resets forms and dialogs when another cycle is open.
    return <OperationalCyclePanel key={cycle.cycle_id} cycle={cycle} actions={actions} />;
  }
  const state = cycle === null ? 'none' : 'hidden';
  return (
    <section className="card">
      <CardHead
        isPart
        title={terminal.display_name}
        note={!cash.error && t(`operationalCash.${cash.isPending ? 'asking' : state}`)}
      />
      {!cash.isPending && children.length > 0 && <div className="card-body stack">{children}</div>}
      {!cash.data && <LoadingOrFailureCard of={cash} />}
      {actions.includes('cycle.create') && (
        <Empty
          icon={CalendarClock}
          title={t('operationalCash.begin')}
          action={
            <CycleButton terminal={{ ...terminal, terminal_name: terminal.display_name }} actions={actions} />
          }
        >
          {t('operationalCash.beginNote')}
        </Empty>
      )}
    </section>
  );
}
