import { toCents } from '../../../shared/amounts.ts';
import { getCompany } from '../access/companyService.ts';
import { findInvoicesOf } from './documentChecks.ts';
import { STAGES, type StagedInvoice } from './documentStages.ts';
import { invoiceFromSale } from './invoiceFromForm.ts';
import type { InvoiceInput, ServedSale } from './invoiceMapping.ts';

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

/**
 * Compares a sale with its invoice, and stores whether this needs a credit note. Call it after a change of the sale, and
 * after a credit note was accepted.
 */
export async function updateMismatch(sale: ServedSale): Promise<InvoiceMismatch> {
  try {
    const invoices = await findInvoicesOf(await getCompany(sale.company_id), sale.sale_id);
    const outdated = invoices.find(each => isOutdated(each, sale));
    for (const each of invoices) await each.invoice.save({ needs_credit_note: each === outdated });
    if (!outdated) return {};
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

/** True if a sent invoice differs from its sale, because this was changed or cancelled later. */
function isOutdated({ invoice, stage, remainder }: StagedInvoice, sale: ServedSale): boolean {
  if (STAGES[stage].onNewInvoice !== 'refuse') return false;
  if (sale.status === 'CANCELLED') return true;
  // The goods in a credit note are typed by the user, so only its amount can be compared, to the peso.
  const isCorrected = remainder !== undefined && Math.abs(remainder - toCents(sale.total_amount)) < 100;
  return !isCorrected && !isInvoiceOf(invoice.payload, sale);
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
