import { getCompany } from '../access/companyService.ts';
import { findValidInvoice } from './documentChecks.ts';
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
export async function withInvoiceMismatch(sale: ServedSale): Promise<ServedSale & InvoiceMismatch> {
  try {
    return { ...sale, ...(await findMismatch(sale)) };
  } catch (error) {
    // The sale is already stored, so this error must not fail the request.
    console.error('What is due for an invoice could not be told:', error);
    return sale;
  }
}

async function findMismatch(sale: ServedSale): Promise<InvoiceMismatch> {
  const standing = await findValidInvoice(await getCompany(sale.company_id), sale.sale_id);
  if (!standing || isInvoiceOf(standing.invoice.payload, sale)) return {};
  const { full_number } = standing.invoice;
  return standing.stage === 'accepted'
    ? { invoice_to_credit: full_number }
    : { undecided_invoice: full_number };
}

function isInvoiceOf(invoiced: InvoiceInput, sale: ServedSale): boolean {
  if (sale.status === 'CANCELLED') return false;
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
