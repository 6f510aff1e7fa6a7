/*
 * Sets up the shared access dialog for operational cash: it adds the path, the texts and the list
 * of grantable actions to the terminal and close handler that the caller passes.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Terminal } from '../records.ts';
import { TerminalAccessDialog } from '../TerminalAccessDialog.tsx';
import { CYCLES, MOVEMENTS } from './operationalCash.ts';

/**
 * Pairs each action with the key of its text. The action names are the same strings that the cash
 * components look for, such as 'cycle.create' before a cycle can be started, so a renamed action
 * has to change there too.
 */
const operationalCashAccessActions = [
  { action: 'cycle.read', text: 'operationalCash.actions.readCycles' },
  { action: 'cycle.create', text: 'operationalCash.actions.createCycles' },
  { action: 'cycle.update', text: 'operationalCash.actions.updateCycles' },
  { action: 'base.read', text: 'operationalCash.base' },
  { action: 'inventory.read', text: 'operationalCash.actions.readInventory' },
  { action: 'inventory.create', text: 'operationalCash.actions.moveInventory' },
  { action: 'profit.read', text: 'operationalCash.actions.readProfit' },
  { action: 'profit.create', text: 'operationalCash.actions.moveProfit' },
  { action: 'movement.entry.create', text: 'operationalCash.types.IN' },
  { action: 'movement.exit.create', text: 'operationalCash.types.OUT' },
] as const;

/** What each user may do with the operational cash of a terminal. */
export function OperationalCashAccessDialog(props: { terminal: Terminal; onClose: () => void }) {
  const { t } = useTexts();
  // The caller's props are spread first, so none of them can replace the fixed settings that
  // follow.
  return (
    <TerminalAccessDialog
      {...props}
      path={`${CYCLES}/access`}
      title={t('operationalCash.access')}
      savedNote={t('operationalCash.accessSaved')}
      actions={operationalCashAccessActions}
      shownIn={[CYCLES, MOVEMENTS, '/pos-cash/funds']}
    />
  );
}
