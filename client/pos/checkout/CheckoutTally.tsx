import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';

interface CheckoutTallyProps {
  total: number;
  missing: number;
  change: number;
}

/** How the bill stands, the largest thing in sight. */
export function CheckoutTally({ total, missing, change }: CheckoutTallyProps) {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <dl className="tally">
      <div>
        <dt>{t('checkout.total')}</dt>
        <dd>{money(total)}</dd>
      </div>
      <div>
        <dt>{t('checkout.paid')}</dt>
        <dd>{money(total - missing)}</dd>
      </div>
      <div className={missing > 0 ? 'warn' : 'good'}>
        <dt>{t('checkout.missing')}</dt>
        <dd>{money(missing)}</dd>
      </div>
      <div>
        <dt>{t('checkout.change')}</dt>
        <dd>{money(change)}</dd>
      </div>
    </dl>
  );
}
