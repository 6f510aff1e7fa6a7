import { useMoney } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { sumOf } from './bill/money.ts';
import { type ChangedSale, invoiceNotice } from './invoiceNotice.ts';
import type { PosSale } from './records.ts';

/** What somebody has to do by hand after the server has cancelled or changed a sale. Other answers ask for nothing. */
export function useDuties() {
  const { t } = useTexts();
  const money = useMoney();
  return (stored: Partial<ChangedSale & PosSale>) => {
    const { status, payments = [] } = stored;
    const isPaidBack = status === 'CANCELLED' && payments.length > 0;
    const handBack = isPaidBack && t('posOrders.handBack', { amount: money(sumOf(payments)) });
    return [handBack, invoiceNotice(stored, t)].filter(duty => typeof duty === 'string');
  };
}
