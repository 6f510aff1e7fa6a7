import { getCompany } from '../access/companyService.ts';
import { invoiceOfSale } from './documentForm.ts';
import { findStanding } from './documents.ts';
import type { InvoiceInput, ServedSale } from './invoiceMapping.ts';

/** The number of an invoice that does not fit its sale any more. */
export interface InvoiceDue {
  /** It was accepted, and only a credit note takes it back. */
  invoice_to_credit?: string | null;
  /** It may be accepted yet, and need a credit note then. */
  undecided_invoice?: string | null;
}

/** A sale that was cancelled or changed, with the invoice that does not fit it any more. */
export async function withInvoiceDue(sale: ServedSale): Promise<ServedSale & InvoiceDue> {
  try {
    return { ...sale, ...(await findInvoiceDue(sale)) };
  } catch (error) {
    // The sale is stored, whatever becomes of this.
    console.error('What is due for an invoice could not be told:', error);
    return sale;
  }
}

async function findInvoiceDue(sale: ServedSale): Promise<InvoiceDue> {
  const standing = await findStanding(await getCompany(sale.company_id), sale.sale_id);
  if (!standing || fits(standing.invoice.payload, sale)) return {};
  const { full_number } = standing.invoice;
  return standing.stage === 'accepted'
    ? { invoice_to_credit: full_number }
    : { undecided_invoice: full_number };
}

function fits(invoiced: InvoiceInput, sale: ServedSale): boolean {
  if (sale.status === 'CANCELLED') return false;
  // Invoices of earlier versions do not say of which product a line is.
  const namesProducts = linesOf(invoiced).every(({ product_id }) => product_id);
  // A product may be called otherwise since, and a database may keep the members of a line in an order of its own.
  const goodsOf = (invoice: InvoiceInput) =>
    linesOf(invoice)
      .map(({ product_id, invoiced_quantity, unit_price, allowance_charges, tax_totals }) => {
        const product = namesProducts && product_id;
        return JSON.stringify([product, invoiced_quantity, unit_price, allowance_charges, tax_totals]);
      })
      .sort()
      .join();
  try {
    return goodsOf(invoiced) === goodsOf(invoiceOfSale(sale, {}));
  } catch {
    // What nobody could invoice is no longer what was invoiced.
    return false;
  }
}

const linesOf = ({ invoice_lines }: InvoiceInput) => invoice_lines as Record<string, unknown>[];
