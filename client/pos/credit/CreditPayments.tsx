import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { writeClock } from '../../shell/values/times.ts';
import type { CreditSale } from './records.ts';

/** What was paid of a sale on which day. Clients remember the day of the week. */
export function CreditPayments({ sale: { payments } }: { sale: CreditSale }) {
  const { t, language } = useTexts();
  const money = useMoney();
  const writeDate = useDate();
  return payments.map(({ sale_payment_id, amount, received_at }) => {
    const day = received_at.slice(0, 10);
    return (
      <p key={sale_payment_id} className="note">
        {t('creditAccounts.paid', {
          amount: money(amount),
          day: `${writeClock(day, 'weekday', language)} ${writeDate(day)}`,
        })}
      </p>
    );
  });
}
