import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';

/** Why nothing can be charged. On a phone the button that opens the register is a picture among others. */
export function ClosedRegister({ onOpen }: { onOpen: () => void }) {
  const { t } = useTexts();
  return (
    <Notice tone="warn">
      <div className="marks">
        {t('register.isClosed')}
        <Button className="phone-only" onClick={onOpen}>
          {t('register.open')}
        </Button>
      </div>
    </Notice>
  );
}
