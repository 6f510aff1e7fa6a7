import type { InvoiceDue } from '../../server/services/invoicing/invoicedSales.ts';
import type { Translate } from '../shell/texts/translator.ts';

/** What the server answers when a sale was cancelled or changed. */
export type ChangedSale = InvoiceDue & { status?: string };

/** What to do about the electronic invoice of a sale that was cancelled or changed; nothing while the invoice fits. */
export function invoiceNotice(sale: ChangedSale, t: Translate): string | undefined {
  const { status, invoice_to_credit, undecided_invoice } = sale;
  const invoice = invoice_to_credit ?? undecided_invoice;
  const deed = status === 'CANCELLED' ? 'cancelled' : 'changed';
  const state = invoice_to_credit ? 'accepted' : 'undecided';
  return invoice ? t(`posOrders.invoiceDue.${deed}.${state}`, { invoice }) : undefined;
}
