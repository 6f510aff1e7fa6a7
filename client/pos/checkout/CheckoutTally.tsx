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
  const figures = { total, paid: total - missing, missing, change };
  return (
    <dl className="tally">
      {Object.entries(figures).map(([name, amount]) => (
        <div key={name} className={name === 'missing' ? (amount > 0 ? 'warn' : 'good') : undefined}>
          <dt className="note">{t(`checkout.${name as keyof typeof figures}`)}</dt>
          <dd>{money(amount)}</dd>
        </div>
      ))}
    </dl>
  );
}
