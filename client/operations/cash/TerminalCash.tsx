import { CalendarClock } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Empty, UnreadCard } from '../../shell/ui/Signs.tsx';
import type { Terminal } from '../terminals.ts';
import { CycleButton } from './OperationalCycleDialog.tsx';
import { OperationalCyclePanel } from './OperationalCyclePanel.tsx';
import { useOperationalCash } from './operationalCash.ts';

interface TerminalCashProps {
  terminal: Terminal;
  /** The ways to the cycles that are open elsewhere, for somebody who looks for her money here. */
  children: readonly ReactNode[];
}

/** The open cycle of a terminal, or the way to begin one. */
export function TerminalCash({ terminal: { terminal_id, terminal_name }, children }: TerminalCashProps) {
  const { t } = useTexts();
  const cash = useOperationalCash(terminal_id);
  const { actions = [], cycle } = cash.data ?? {};
  if (cycle) {
    // Nothing typed or opened for one cycle reaches the next one.
    return <OperationalCyclePanel key={cycle.cycle_id} cycle={cycle} actions={actions} />;
  }
  const state = cycle === null ? 'none' : 'hidden';
  return (
    <section className="card">
      <CardHead
        isPart
        title={terminal_name}
        note={!cash.error && t(`operationalCash.${cash.isPending ? 'asking' : state}`)}
      />
      {!cash.isPending && children.length > 0 && <div className="card-body stack">{children}</div>}
      {!cash.data && <UnreadCard of={cash} />}
      {actions.includes('cycle.create') && (
        <Empty
          icon={CalendarClock}
          title={t('operationalCash.begin')}
          action={<CycleButton terminalId={terminal_id} actions={actions} />}
        >
          {t('operationalCash.beginNote')}
        </Empty>
      )}
    </section>
  );
}
