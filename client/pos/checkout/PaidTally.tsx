import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { Bill } from '../bill/bill.ts';
import { sumOf } from '../bill/money.ts';

interface PaidTallyProps {
  bill: Bill;
  due: number;
  /** Money that an open register holds is then among the rows that are typed. */
  isSplit: boolean;
}

/** What a saved sale has received and persons have paid, and what is left of the bill for now. */
export function PaidTally({ bill, due, isSplit }: PaidTallyProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { splitGuests } = bill;
  const received = bill.received.filter(payment => payment.is_counted || !isSplit);
  if (received.length === 0 && splitGuests.length === 0) return null;
  return (
    <dl className="amounts">
      {received.map((payment, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two payments can be the same in all that is known of them
        <div key={index}>
          <dt>
            {t('checkout.paid')}: {payment.paymentMethod.name ?? t('checkout.method')}{' '}
            {payment.is_counted && <Badge>{t('checkout.isCounted')}</Badge>}
          </dt>
          <dd>{money(payment.amount)}</dd>
        </div>
      ))}
      {splitGuests.map(guest => (
        <div key={guest.id}>
          <dt>{guest.name}</dt>
          <dd>{money(sumOf(guest.payments))}</dd>
        </div>
      ))}
      {!isSplit && (
        <div className="strong">
          <dt>{t('checkout.rest')}</dt>
          <dd>{money(due)}</dd>
        </div>
      )}
    </dl>
  );
}
