import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';

interface ClosedRegisterProps {
  mayOpen: boolean;
  onOpen: () => void;
  /** Somebody else may have opened it since. */
  onLookAgain: () => void;
}

/** Why nothing can be charged. On a phone the button that opens the register is a picture among others. */
export function ClosedRegister({ mayOpen, onOpen, onLookAgain }: ClosedRegisterProps) {
  const { t } = useTexts();
  return (
    <Notice tone="warn">
      <div className="marks">
        {t(mayOpen ? 'register.isClosed' : 'register.isClosedForUser')}
        {mayOpen ? (
          <Button className="phone-only" onClick={onOpen}>
            {t('register.open')}
          </Button>
        ) : (
          <Button onClick={onLookAgain}>{t('controls.retry')}</Button>
        )}
      </div>
    </Notice>
  );
}
