import type { LucideIcon } from 'lucide-react';
import { type FormEvent, type ReactNode, useId } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { useFocusOnFields } from '../../shell/ui/FormDialog.tsx';

interface CheckoutStepProps {
  total: number;
  missing: number;
  change?: number;
  /** What ends the checkout. A step without it only leads to another one. */
  end?: { icon: LucideIcon; text: string; title?: string; isReady: boolean; onPress: () => void };
  onClose: () => void;
  children: ReactNode;
}

/** How the bill stands, what can be done about it now, and the button that does it. */
export function CheckoutStep({ total, missing, change = 0, end, onClose, children }: CheckoutStepProps) {
  const { t } = useTexts();
  const money = useMoney();
  const figures = { total, paid: total - missing, missing, change };
  const form = useId();
  const fields = useFocusOnFields(end !== undefined);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (end?.isReady) end.onPress();
  };
  return (
    <Dialog
      className="checkout"
      title={t('checkout.title')}
      onClose={onClose}
      footer={
        end && (
          <>
            <Button onClick={onClose}>{t('common.cancel')}</Button>
            <Button
              kind="primary"
              type="submit"
              form={form}
              icon={end.icon}
              title={end.title}
              disabled={!end.isReady}
            >
              {end.text}
            </Button>
          </>
        )
      }
    >
      <form ref={fields} id={form} className="stack" noValidate onSubmit={submit}>
        {/* The largest thing in sight. */}
        <dl className="tally">
          {Object.entries(figures).map(([name, amount]) => (
            <div key={name} className={name === 'missing' ? (amount > 0 ? 'warn' : 'good') : undefined}>
              <dt className="note">{t(`checkout.${name as keyof typeof figures}`)}</dt>
              <dd>{money(amount)}</dd>
            </div>
          ))}
        </dl>
        {children}
      </form>
    </Dialog>
  );
}
