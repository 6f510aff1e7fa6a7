import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { TerminalState } from './useTerminalState.ts';

/** Notice that the register is closed, with a button to open it on phones, where that of the header is only an icon. */
export function RegisterClosedNotice({
  terminalState,
  onOpen,
}: {
  terminalState: TerminalState;
  onOpen: () => void;
}) {
  const { t } = useTexts();
  const mayOpen = terminalState.may('session.open');
  return (
    <Notice tone="warn">
      <div className="marks">
        {t(mayOpen ? 'register.isClosed' : 'register.isClosedForUser')}
        {mayOpen ? (
          <Button className="phone-only" onClick={onOpen}>
            {t('register.open')}
          </Button>
        ) : (
          // Another user may have opened it since.
          <Button onClick={terminalState.reading.refetch}>{t('controls.retry')}</Button>
        )}
      </div>
    </Notice>
  );
}
