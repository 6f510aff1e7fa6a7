import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Counter } from './register.ts';

/** Why nothing can be charged. On a phone the button that opens the register is a picture among others. */
export function ClosedRegister({ counter, onOpen }: { counter: Counter; onOpen: () => void }) {
  const { t } = useTexts();
  const mayOpen = counter.may('session.open');
  return (
    <Notice tone="warn">
      <div className="marks">
        {t(mayOpen ? 'register.isClosed' : 'register.isClosedForUser')}
        {mayOpen ? (
          <Button className="phone-only" onClick={onOpen}>
            {t('register.open')}
          </Button>
        ) : (
          // Somebody else may have opened it since.
          <Button onClick={counter.reading.refetch}>{t('controls.retry')}</Button>
        )}
      </div>
    </Notice>
  );
}
