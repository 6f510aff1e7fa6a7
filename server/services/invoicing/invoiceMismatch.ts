import { toCents } from '../../../shared/amounts.ts';
import { below, not } from '../../lib/model/conditions.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { asJsonRecord } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findSeriesOf } from '../sales/replacedSales.ts';
import { getSaleById } from '../sales/saleReading.ts';
import { findInvoicesOf } from './documentChecks.ts';
import { findRemainders, findStages, isAccepted, STAGES, type StagedInvoice } from './documentStages.ts';
import { isFinalConsumer } from './invoiceCustomer.ts';
import { invoiceFromSale } from './invoiceFromForm.ts';
import type { InvoiceInput, ServedSale } from './invoiceMapping.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

/** Number of an invoice that no longer matches its sale. */
export interface InvoiceMismatch {
  /** Accepted: needs a credit note. */
  invoice_to_credit?: string | null;
  /** Not decided yet: needs a credit note if it is accepted. */
  undecided_invoice?: string | null;
}

type InvoicedSale = Pick<DocumentRecord, 'sale_id' | 'company_id'>;

/** Compares a sale with its invoices again. Call it when an invoice is created or accepted, and after a note was. */
export async function updateInvoicesOfSale({ sale_id, company_id }: InvoicedSale) {
  // The lock makes a simultaneous change of the sale finish first, or see the accepted document.
  const sale = await PosSale.findByKey(sale_id, { lock: true });
  if (sale) await updateMismatch(await getSaleById(sale.sale_id, company_id));
}

type DeletedSale = Pick<RecordOf<typeof PosSale>, 'sale_id' | 'original_sale_id' | 'company_id'>;

/** The invoices of a deleted sale need nothing. The sale that it replaced is compared with its invoices again. */
export async function updateInvoicesOfDeletedSale({ sale_id, original_sale_id, company_id }: DeletedSale) {
  await DianDocument.update({ due: null }, { sale_id, document_type: 'INVOICE' });
  if (original_sale_id) await updateInvoicesOfSale({ sale_id: original_sale_id, company_id });
}

/**
 * Stores what the invoices of a sale need, and those of the sales that it replaces or that replaced it: a credit note, if
 * an accepted invoice does not match its sale, and a new invoice, if a valid sale has none.
 */
export async function updateMismatch(sale: ServedSale): Promise<InvoiceMismatch> {
  try {
    const series = await findComparedSales(sale);
    const [lastOfCancelled] = series
      .flatMap(({ status, invoices }) => (status === 'CANCELLED' ? invoices : []))
      .sort((one, other) => other.invoice.dian_document_id - one.invoice.dian_document_id);
    const asking = series.filter(lacksInvoice).map(({ invoices: [own] }) => own ?? lastOfCancelled);
    for (const compared of series.flatMap(({ invoices }) => invoices)) {
      await storeDue(compared.invoice, dueOf(compared, asking.includes(compared)));
      if (compared.isTotalLeft) await includeNotes(compared.invoice);
    }
    const own = series.find(({ sale_id }) => sale_id === sale.sale_id)?.invoices ?? [];
    const outdated = own.find(({ stage, isMatch }) => !isMatch && STAGES[stage].onNewInvoice === 'refuse');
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

interface ComparedInvoice extends StagedInvoice {
  /** True if the notes have left the total of the sale. */
  isTotalLeft: boolean;
  /** True if the invoice, with its notes, agrees with its sale as it is now. */
  isMatch: boolean;
}

interface ComparedSale extends Pick<ServedSale, 'sale_id' | 'status'> {
  /** Newest first. */
  invoices: ComparedInvoice[];
}

/** A sale, the cancelled ones that it replaces and those that replaced it, with their invoices. */
async function findComparedSales(given: ServedSale): Promise<ComparedSale[]> {
  const company = await getCompany(given.company_id);
  const series = [];
  for (const sale_id of await findSeriesOf(given.sale_id)) {
    const sale = sale_id === given.sale_id ? given : await getSaleById(sale_id, given.company_id);
    // Leaves out tests that were never sent.
    const staged = (await findInvoicesOf(company, sale_id)).filter(
      ({ invoice }) => invoice.environment === company.dian_environment,
    );
    const adjusted = await findRemainders(
      staged.map(({ invoice }) => invoice),
      note => isAccepted(note) && note.due !== 'UNASKED',
    );
    const invoices = staged.map(each => ({
      ...each,
      isTotalLeft: isTotalOf(sale, each.remainder),
      isMatch: matchesSale(each, adjusted.get(each.invoice), sale),
    }));
    series.push({ sale_id, status: sale.status, invoices });
  }
  return series;
}

/** An invoice that is not accepted yet counts, because the list shows what it needs itself. */
const lacksInvoice = ({ status, invoices }: ComparedSale) =>
  status !== 'CANCELLED' &&
  invoices.every(({ invoice, isMatch }) => invoice.status === 'ACCEPTED' && !isMatch);

type Due = DocumentRecord['due'];

function dueOf({ stage, isMatch }: ComparedInvoice, isNewInvoiceDue: boolean): Due {
  if (stage === 'accepted' && !isMatch) return isNewInvoiceDue ? 'BOTH' : 'CREDIT_NOTE';
  return isNewInvoiceDue ? 'NEW_INVOICE' : null;
}

/** Stores what an invoice needs. If it no longer needs a note, those that were not accepted would reverse a valid one. */
async function storeDue(invoice: ListedDocument, due: Due) {
  const neededNote = needsNote(invoice);
  await invoice.save({ due });
  // Notes that the user made for another reason stay as they are.
  if (neededNote && !needsNote(invoice)) await updateNotes(invoice, 'NOTHING', { due: null });
  if (!neededNote && needsNote(invoice)) await updateNotes(invoice, null, { due: 'NOTHING' });
}

/** The sale contains what the accepted notes were made for, so they count like those for changes of the sale. */
const includeNotes = ({ dian_document_id }: ListedDocument) =>
  DianDocument.update(
    { due: null },
    { corrected_document_id: dian_document_id, status: 'ACCEPTED', due: 'UNASKED' },
  );

export const needsNote = ({ due }: { due: Due }) => due === 'CREDIT_NOTE' || due === 'BOTH';

/** Stores for notes of an invoice that were not accepted whether they are needed: null or NOTHING. */
const updateNotes = ({ dian_document_id }: ListedDocument, due: null | 'NOTHING', which: object = {}) =>
  DianDocument.update(
    { due },
    { status: not('ACCEPTED'), ...which, corrected_document_id: dian_document_id },
  );

/** Updates what invoices need after a document was accepted: an invoice, or a note for one. */
export async function updateAfterAcceptance(accepted: DocumentRecord) {
  const { corrected_document_id, document_type, dian_document_id } = accepted;
  const findCorrected = () => DianDocument.findByKey(corrected_document_id, { without: ['files'] });
  await updateInvoicesOfSale((await findCorrected()) ?? accepted);
  const invoice = await findCorrected();
  if (!invoice || needsNote(invoice)) return;
  const [corrected] = await findStages([invoice]);
  // No other note can be sent for a reversed invoice. Otherwise the accepted one replaces those that were refused before.
  const replaced = { document_type, status: 'REJECTED', dian_document_id: below(dian_document_id) };
  await updateNotes(invoice, 'NOTHING', corrected?.stage === 'credited' ? {} : replaced);
}

/**
 * True if an invoice agrees with its sale. `adjusted` is what the notes for changes of the sale have left of it; undefined
 * without any. Other notes, such as those for a later discount, may be unknown to the sale.
 */
function matchesSale(
  { invoice: { payload }, stage, remainder }: StagedInvoice,
  adjusted: number | undefined,
  sale: ServedSale,
): boolean {
  if (sale.status === 'CANCELLED' || stage === 'credited' || isOfOtherClient(payload, sale)) return false;
  if (isTotalOf(sale, remainder)) return true;
  return adjusted === undefined ? isInvoiceOf(payload, sale) : isTotalOf(sale, adjusted);
}

/** Compares what notes leave with a sale: only the amounts, to the peso, because users type the goods in a note. */
const isTotalOf = ({ total_amount }: ServedSale, left = Number.NaN) =>
  Math.abs(left - toCents(total_amount)) < 100;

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
