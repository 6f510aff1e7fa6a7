import { toCents } from '../../../shared/amounts.ts';
import { below } from '../../lib/model/conditions.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { asJsonRecord } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findSeriesOf } from '../sales/replacedSales.ts';
import { getSaleById } from '../sales/saleReading.ts';
import { findInvoicesOf } from './documentChecks.ts';
import { findStages, STAGES, type StagedInvoice } from './documentStages.ts';
import { invoiceFromSale, isFinalConsumer } from './invoiceFromForm.ts';
import type { InvoiceInput, ServedSale } from './invoiceMapping.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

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
 * Compares a sale with its invoices, and likewise the cancelled sales that it replaces, which may need its invoice. Stores
 * what is due for each.
 */
export async function updateMismatch(sale: ServedSale): Promise<InvoiceMismatch> {
  try {
    const company = await getCompany(sale.company_id);
    const invoices = new Map<number, StagedInvoice[]>();
    for (const key of await findSeriesOf(sale.sale_id)) invoices.set(key, await findInvoicesOf(company, key));
    for (const [key, own] of invoices) {
      if (own.length === 0) continue;
      const each = key === sale.sale_id ? sale : await getSaleById(key, sale.company_id);
      const isReplacementDue =
        each.replaced_by !== null && currentInvoicesOf(invoices.get(each.replaced_by.sale_id)).length === 0;
      const current = currentInvoicesOf(own);
      for (const staged of own) {
        await storeDue(staged, current.includes(staged) ? dueOf(staged, each, isReplacementDue) : null);
      }
    }
    const outdated = invoices.get(sale.sale_id)?.find(({ invoice }) => needsNote(invoice));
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

/** The sent invoices of a sale that are not reversed, or else the last one that was. */
function currentInvoicesOf(invoices: StagedInvoice[] = []): StagedInvoice[] {
  const byRule = Map.groupBy(invoices, ({ stage }) => STAGES[stage].onNewInvoice);
  return byRule.get('refuse') ?? byRule.get('allow')?.slice(0, 1) ?? [];
}

type Due = DocumentRecord['due'];

export const needsNote = ({ due }: { due: Due }) => due === 'CREDIT_NOTE' || due === 'BOTH';

/** What a sent invoice needs now. `isReplacementDue` if its sale was cancelled, and the new one has no invoice yet. */
function dueOf(
  { invoice, stage, remainder }: StagedInvoice,
  sale: ServedSale,
  isReplacementDue: boolean,
): Due {
  const isReversed = stage === 'credited';
  if (sale.status === 'CANCELLED') {
    if (isReversed) return isReplacementDue ? 'NEW_INVOICE' : null;
    return isReplacementDue ? 'BOTH' : 'CREDIT_NOTE';
  }
  // The goods in a note are typed by the user, so only its amount can be compared, to the peso.
  const isCorrected = remainder !== undefined && Math.abs(remainder - toCents(sale.total_amount)) < 100;
  if (isCorrected) return null;
  if (isReversed) return 'NEW_INVOICE';
  return isInvoiceOf(invoice.payload, sale) && !isOfOtherClient(invoice.payload, sale) ? null : 'BOTH';
}

/** Stores what an invoice needs. If it no longer needs a note, those that were not accepted would reverse a valid one. */
async function storeDue({ invoice }: StagedInvoice, due: Due) {
  const neededNote = needsNote(invoice);
  await invoice.save({ due });
  if (neededNote && !needsNote(invoice)) await dismissNotes(invoice);
}

/** Marks notes of an invoice that were refused or never sent as not needed any more. */
const dismissNotes = ({ dian_document_id }: ListedDocument, which: object = {}) =>
  DianDocument.update(
    { due: 'NOTHING' },
    { ...which, corrected_document_id: dian_document_id, is_submitted: false },
  );

/** Updates what an invoice and its other notes need after a note was accepted. */
export async function updateCorrectedInvoice({
  corrected_document_id,
  document_type,
  dian_document_id,
}: DocumentRecord) {
  const invoice = await DianDocument.findByKey(corrected_document_id, { without: ['files'] });
  if (!invoice) return;
  const [corrected] = await findStages([invoice]);
  // No other note can be sent for a reversed invoice. Otherwise the accepted one replaces those that were refused before.
  const replaced = { document_type, status: 'REJECTED', dian_document_id: below(dian_document_id) };
  await dismissNotes(invoice, corrected?.stage === 'credited' ? {} : replaced);
  await updateInvoicesOfSale(invoice);
}

/**
 * True if an invoice names its customer, and the sale has moved to another client since. The invoice of a credit that was
 * booked on the wrong client may name the right one already.
 */
function isOfOtherClient({ client_id, customer }: InvoiceInput, { client }: ServedSale): boolean {
  const { name, ...identity } = asJsonRecord(customer);
  return (
    Boolean(client_id && client) &&
    client_id !== client?.client_id &&
    name !== client?.name &&
    !isFinalConsumer(identity)
  );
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
