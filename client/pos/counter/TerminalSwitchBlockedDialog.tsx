import { Trash2 } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { BlockedSwitch } from './useTerminalSwitch.ts';

interface TerminalSwitchBlockedDialogProps {
  blocked: BlockedSwitch;
  /** None when the account in front has nothing to clear. */
  onClear: (() => void) | undefined;
  onClose: () => void;
}

/** Says what must be settled before the window can show another terminal. */
export function TerminalSwitchBlockedDialog({ blocked, onClear, onClose }: TerminalSwitchBlockedDialogProps) {
  const { t } = useTexts();
  const { from, to, blockers } = blocked;
  return (
    <Dialog
      title={t('terminalSwitch.title')}
      onClose={onClose}
      footer={
        <>
          <Button
            icon={Trash2}
            disabled={!onClear}
            onClick={() => {
              onClear?.();
              onClose();
            }}
          >
            {t('terminalSwitch.clear')}
          </Button>
          <Button kind="primary" onClick={onClose}>
            {t('terminalSwitch.stay')}
          </Button>
        </>
      }
    >
      <p>{t('terminalSwitch.note', { to, from: from || t('terminalSwitch.here') })}</p>
      <Notice tone="warn">
        <strong>{t('terminalSwitch.found')}</strong>
        <ul>
          {blockers.map(blocker => (
            <li key={blocker}>{blocker}</li>
          ))}
        </ul>
      </Notice>
    </Dialog>
  );
}
