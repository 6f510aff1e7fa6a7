import { useTexts } from '../shell/texts/useTexts.ts';
import { ACCESS } from './openRegister.ts';
import type { Terminal } from './records.ts';
import { TerminalAccessDialog } from './TerminalAccessDialog.tsx';

const terminalAccessActions = [
  { action: 'session.open', text: 'terminalAccess.actions.open' },
  { action: 'session.close', text: 'terminalAccess.actions.close' },
  { action: 'sale.credit.create', text: 'terminalAccess.actions.credit' },
  { action: 'cart.quantity.decrease', text: 'terminalAccess.actions.decrease' },
] as const;

/** What each user may do with the register and the sales of a terminal. */
export function PosTerminalAccessDialog(props: { terminal: Terminal; onClose: () => void }) {
  const { t } = useTexts();
  return (
    <TerminalAccessDialog
      {...props}
      path="/pos-cash/terminals/access"
      title={t('terminalAccess.title')}
      savedNote={t('terminalAccess.savedNote')}
      actions={terminalAccessActions}
      shownIn={[ACCESS]}
    />
  );
}
