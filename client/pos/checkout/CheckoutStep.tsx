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
  /** Button that completes the checkout. A step without it only leads to another one. */
  submit?: { icon: LucideIcon; text: string; title?: string; isReady: boolean; onPress: () => void };
  onClose: () => void;
  children: ReactNode;
}

/** Dialog for a step of the checkout, with the totals of the bill and the button that completes it. */
export function CheckoutStep({ total, missing, change = 0, submit, onClose, children }: CheckoutStepProps) {
  const { t } = useTexts();
  const money = useMoney();
  const figures = { total, paid: total - missing, missing, change };
  const form = useId();
  const fields = useFocusOnFields(submit !== undefined);
  const onSubmit = (event: FormEvent) => {
    event.preventDefault();
    if (submit?.isReady) submit.onPress();
  };
  return (
    <Dialog
      className="checkout"
      title={t('checkout.title')}
      onClose={onClose}
      footer={
        submit && (
          <>
            <Button onClick={onClose}>{t('common.cancel')}</Button>
            <Button
              kind="primary"
              type="submit"
              form={form}
              icon={submit.icon}
              title={submit.title}
              disabled={!submit.isReady}
            >
              {submit.text}
            </Button>
          </>
        )
      }
    >
      <form ref={fields} id={form} className="stack" noValidate onSubmit={onSubmit}>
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
