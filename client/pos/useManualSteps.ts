import type { InvoiceMismatch } from '../../server/services/invoicing/invoiceMismatch.ts';
import { useMoney } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { sumOf } from './bill/money.ts';
import type { PosSale } from './sale.ts';

/** Response of the server after a sale was cancelled or changed. */
export type ChangedSale = InvoiceMismatch & Partial<Pick<PosSale, 'status' | 'payments'>>;

/**
 * Returns the steps that remain manual after the server has cancelled or changed a sale: paying money back, correcting
 * an invoice. Other responses need none.
 */
export function useManualSteps() {
  const { t } = useTexts();
  const money = useMoney();
  return ({ status, payments = [], invoice_to_credit, undecided_invoice }: ChangedSale) => {
    const isCancelled = status === 'CANCELLED';
    const isPaidBack = isCancelled && payments.length > 0;
    const invoice = invoice_to_credit ?? undecided_invoice;
    const change = isCancelled ? 'cancelled' : 'changed';
    const state = invoice_to_credit ? 'accepted' : 'undecided';
    return [
      isPaidBack && t('posOrders.handBack', { amount: money(sumOf(payments)) }),
      invoice && t(`posOrders.invoiceDue.${change}.${state}`, { invoice }),
    ].filter(step => typeof step === 'string');
  };
}
