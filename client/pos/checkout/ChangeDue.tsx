import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';

/** Change for the customer, in large figures that cashier and customer can read. */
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
