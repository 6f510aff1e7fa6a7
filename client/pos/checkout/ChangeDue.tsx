import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';

/** What the customer gets back, in figures that can be read from where both of them stand. */
export function ChangeDue({ amount }: { amount: number }) {
  const { t } = useTexts();
  const money = useMoney();
  if (amount <= 0) return null;
  return (
    <dl className="change-due">
      <dt>{t('checkout.change')}</dt>
      <dd>{money(amount)}</dd>
    </dl>
  );
}
