import type { InvoiceMismatch } from '../../server/services/invoicing/invoiceMismatch.ts';
import { useMoney } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { sumOf } from './bill/money.ts';
import type { PosSale } from './sale.ts';
import { usePaymentText } from './usePaymentText.ts';

/** Response of the server after a sale was cancelled or changed. */
export type ChangedSale = InvoiceMismatch & Partial<Pick<PosSale, 'status' | 'payments'>>;

/**
 * Returns the steps that remain manual after the server has cancelled or changed a sale: paying money back, booking
 * that in the cash funds, correcting an invoice. Other responses need none.
 */
export function useManualSteps() {
  const { t } = useTexts();
  const money = useMoney();
  const paymentTextOf = usePaymentText();
  return ({ status, payments = [], invoice_to_credit, undecided_invoice }: ChangedSale) => {
    const isCancelled = status === 'CANCELLED';
    const returned = isCancelled ? payments : [];
    const ofEndedCycles = returned.filter(payment => payment.is_cycle_over);
    const invoice = invoice_to_credit ?? undecided_invoice;
    const change = isCancelled ? 'cancelled' : 'changed';
    const state = invoice_to_credit ? 'accepted' : 'undecided';
    return [
      returned.length > 0 && t('posOrders.handBack', { amount: money(sumOf(returned)) }),
      // With their days: money of earlier weeks is no longer in the drawer.
      paymentTextOf(returned),
      ofEndedCycles.length > 0 && t('posOrders.cycleIsOver', { amount: money(sumOf(ofEndedCycles)) }),
      invoice && t(`posOrders.invoiceDue.${change}.${state}`, { invoice }),
    ].filter(step => typeof step === 'string');
  };
}
