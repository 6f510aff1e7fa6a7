import { useMoney } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import { sumOf } from './bill/money.ts';
import type { PosTab } from './bill/posTab.ts';
import { usePaymentText } from './usePaymentText.ts';

/**
 * Payments of a cancelled sale that is sold again. The new sale has received nothing, although the customer remembers
 * having paid.
 */
export function RefundNotice({ account: { cancelledSale } }: { account: Pick<PosTab, 'cancelledSale'> }) {
  const { t } = useTexts();
  const money = useMoney();
  const paymentTextOf = usePaymentText();
  if (!cancelledSale?.payments.length) return null;
  const { invoice_number: invoice, payments } = cancelledSale;
  return (
    <Notice tone="warn">
      {t('sale.refundDue', { invoice, amount: money(sumOf(payments)) })}
      <p className="payment-list">{paymentTextOf(payments)}</p>
    </Notice>
  );
}
