import { CalendarClock } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Empty, Failure, SkeletonLines } from '../../shell/ui/Signs.tsx';
import type { Terminal } from '../records.ts';
import { OperationalCycleDialog, type OperationalCycleDialogProps } from './OperationalCycleDialog.tsx';
import { OperationalCyclePanel } from './OperationalCyclePanel.tsx';
import { useOperationalCash } from './operationalCash.ts';

/** The open cycle of a terminal, or the way to begin one. */
export function TerminalCash({ terminal: { terminal_id, terminal_name } }: { terminal: Terminal }) {
  const { t } = useTexts();
  const cash = useOperationalCash(terminal_id);
  const { actions = [], cycle } = cash.data ?? {};
  if (cycle) {
    // Nothing typed or opened for one cycle reaches the next one.
    return (
      <OperationalCyclePanel key={cycle.cycle_id} cycle={cycle} actions={actions}>
        {actions.includes('cycle.update') && (
          <CycleButton terminalId={terminal_id} actions={actions} cycle={cycle} />
        )}
      </OperationalCyclePanel>
    );
  }
  const state = cycle === null ? 'none' : 'hidden';
  return (
    <section className="card">
      <CardHead
        isPart
        title={terminal_name}
        note={!cash.error && t(`operationalCash.${cash.isPending ? 'asking' : state}`)}
      />
      {!cash.data && cash.error && <Failure of={cash} />}
      {cash.isPending && (
        <div className="cash-waiting" aria-busy>
          <SkeletonLines />
        </div>
      )}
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

/** Begins a cycle, or ends the given one. */
function CycleButton(props: Omit<OperationalCycleDialogProps, 'onClose'>) {
  const { t } = useTexts();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button kind={props.cycle ? undefined : 'primary'} onClick={() => setOpen(true)}>
        {t(props.cycle ? 'operationalCash.end.action' : 'operationalCash.start.action')}
      </Button>
      {isOpen && <OperationalCycleDialog {...props} onClose={() => setOpen(false)} />}
    </>
  );
}
