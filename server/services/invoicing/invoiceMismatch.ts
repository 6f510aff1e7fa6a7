import { toCents } from '../../../shared/amounts.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { getCompany } from '../access/companyService.ts';
import { getSaleById } from '../sales/saleReading.ts';
import { findInvoicesOf } from './documentChecks.ts';
import { STAGES, type StagedInvoice } from './documentStages.ts';
import { invoiceFromSale } from './invoiceFromForm.ts';
import type { InvoiceInput, ServedSale } from './invoiceMapping.ts';
import type { DocumentRecord } from './invoicingChannel.ts';

/** Number of an invoice that no longer matches its sale. */
export interface InvoiceMismatch {
  /** Accepted: needs a credit note. */
  invoice_to_credit?: string | null;
  /** Not decided yet: needs a credit note if it is accepted. */
  undecided_invoice?: string | null;
}

/** Adds to a changed or cancelled sale the number of an invoice that no longer matches it. */
export const withInvoiceMismatch = async (sale: ServedSale): Promise<ServedSale & InvoiceMismatch> => ({
  ...sale,
  ...(await updateMismatch(sale)),
});

/** Compares a sale with its invoices again. Call it when an invoice is sent, and after a note was accepted. */
export async function updateInvoicesOfSale({
  sale_id,
  company_id,
}: Pick<DocumentRecord, 'sale_id' | 'company_id'>) {
  // The lock makes a simultaneous change of the sale finish first, or see the sent document.
  const sale = await PosSale.findByKey(sale_id, { lock: true });
  if (sale) await updateMismatch(await getSaleById(sale.sale_id, company_id));
}

/**
 * Compares a sale with its invoices. Stores whether one of them needs a credit note or, after that, the sale a new
 * invoice.
 */
export async function updateMismatch(sale: ServedSale): Promise<InvoiceMismatch> {
  try {
    const invoices = await findInvoicesOf(await getCompany(sale.company_id), sale.sale_id);
    const outdated = currentInvoicesOf(invoices).find(each => isOutdated(each, sale));
    for (const each of invoices) await each.invoice.save({ needs_credit_note: each === outdated });
    if (!outdated || outdated.stage === 'credited') return {};
    const { full_number } = outdated.invoice;
    return outdated.stage === 'accepted'
      ? { invoice_to_credit: full_number }
      : { undecided_invoice: full_number };
  } catch (error) {
    // This error must undo neither the change of the sale nor the response of the billing service.
    console.error('What is due for an invoice could not be told:', error);
    return {};
  }
}

/** The sent invoices of a sale that are not reversed, or else the last one that was. */
function currentInvoicesOf(invoices: StagedInvoice[]): StagedInvoice[] {
  const byRule = Map.groupBy(invoices, ({ stage }) => STAGES[stage].onNewInvoice);
  return byRule.get('refuse') ?? byRule.get('allow')?.slice(0, 1) ?? [];
}

/** True if a sent invoice differs from its sale, because this was changed or cancelled later. */
function isOutdated({ invoice, stage, remainder }: StagedInvoice, sale: ServedSale): boolean {
  if (sale.status === 'CANCELLED') return stage !== 'credited';
  // The goods in a note are typed by the user, so only its amount can be compared, to the peso.
  const isCorrected = remainder !== undefined && Math.abs(remainder - toCents(sale.total_amount)) < 100;
  // The invoice stays reversed, even if the sale is changed back to what was invoiced.
  const isReversed = stage === 'credited' && invoice.needs_credit_note;
  return !isCorrected && (isReversed || !isInvoiceOf(invoice.payload, sale));
}

function isInvoiceOf(invoiced: InvoiceInput, sale: ServedSale): boolean {
  // Invoices of earlier versions have no product keys in their lines.
  const namesProducts = linesOf(invoiced).every(({ product_id }) => product_id);
  // Ignores product names, which may have changed, and the member order of stored JSON, which depends on the database.
  const comparableLinesOf = (invoice: InvoiceInput) =>
    linesOf(invoice)
      .map(({ product_id, invoiced_quantity, unit_price, allowance_charges, tax_totals }) => {
        const product = namesProducts && product_id;
        return JSON.stringify([product, invoiced_quantity, unit_price, allowance_charges, tax_totals]);
      })
      .sort()
      .join();
  try {
    return comparableLinesOf(invoiced) === comparableLinesOf(invoiceFromSale(sale, {}));
  } catch {
    // A sale that cannot be invoiced has changed since its invoice.
    return false;
  }
}

const linesOf = ({ invoice_lines }: InvoiceInput) => invoice_lines as Record<string, unknown>[];
