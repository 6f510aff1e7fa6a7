import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AmountList } from '../AmountList.tsx';
import type { Bill } from '../bill/bill.ts';
import { sumOf } from '../bill/money.ts';
import type { PaymentMode } from '../bill/payments.ts';

/** Payments that a saved sale has received, and those of guests. */
export function ReceivedPayments({ bill, mode }: { bill: Bill; mode: PaymentMode }) {
  const { t } = useTexts();
  const money = useMoney();
  const { splitGuests } = bill;
  // Payments in an open register are among the typed rows then, or move to the chosen method.
  const isChanging = mode !== 'single';
  const received = bill.received.filter(payment => payment.is_counted || !isChanging);
  if (received.length === 0 && splitGuests.length === 0) return null;
  return (
    <AmountList
      rows={[
        ...received.map(
          ({ paymentMethod, amount, is_counted }) =>
            [
              <>
                {t('checkout.paid')}: {paymentMethod.name ?? t('checkout.method')}{' '}
                {is_counted && <Badge>{t('checkout.isCounted')}</Badge>}
              </>,
              money(amount),
            ] as const,
        ),
        ...splitGuests.map(({ name, payments }) => [name, money(sumOf(payments))] as const),
      ]}
    />
  );
}
