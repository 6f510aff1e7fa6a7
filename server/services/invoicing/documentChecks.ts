import { randomUUID } from 'node:crypto';
import { toCents } from '../../../shared/amounts.ts';
import { formatMoney } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { asJsonRecord } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { seriesOf } from './dianDocumentNumbers.ts';
import {
  findRemainders,
  findStages,
  isNothing,
  mayHaveArrived,
  STAGES,
  type StagedInvoice,
} from './documentStages.ts';
import { isFinalConsumer } from './invoiceCustomer.ts';
import { type InvoiceInput, summaryOf } from './invoiceMapping.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

/** Locks the company, so that numbers are assigned and documents sent one after the other. */
export const lockCompany = (companyId: number) => getCompany(companyId, { lock: true });

export const newDocumentColumns = (company: CompanyRecord, held_number: number | null) => ({
  ...seriesOf(company),
  environment: company.dian_environment,
  held_number,
  full_number: held_number ? `${company.numbering_prefix ?? ''}${held_number}` : null,
  submission_key: randomUUID(),
});

/**
 * Invoices of a sale, newest first. Test invoices do not block a real one, so only the current environment counts.
 * Unsent invoices belong to no environment yet.
 */
export async function findInvoicesOf({ company_id, dian_environment }: CompanyRecord, sale_id: number) {
  const invoices = await DianDocument.findAll({
    where: {
      company_id,
      sale_id,
      document_type: 'INVOICE',
      or: [{ environment: dian_environment }, { sent_at: null }],
      is_practice: invoicingChannel().isPractice,
    },
    without: ['files'],
    order: { dian_document_id: 'desc' },
  });
  return findStages(invoices);
}

/** Throws if the sale already has a valid invoice. Returns the unsent or refused invoice that a new one replaces. */
export async function requireNoOtherInvoice(company: CompanyRecord, sale_id: number | null | undefined) {
  const invoices = sale_id ? await findInvoicesOf(company, sale_id) : [];
  const byRule = Map.groupBy(invoices, ({ stage }) => STAGES[stage].onNewInvoice);
  const [obstacle] = byRule.get('refuse') ?? [];
  if (obstacle) throw new HttpError(409, refusalMessageOf(obstacle));
  return byRule.get('replace')?.[0]?.invoice;
}

function refusalMessageOf({ invoice: { full_number }, stage }: StagedInvoice) {
  const known = `Esta venta ya tiene la factura ${full_number}.`;
  if (stage !== 'unclear') return known;
  return `${known} Envíala de nuevo. Si la rechazan y el servicio de facturación no la tiene, anula la venta y hazla otra vez.`;
}

interface Note {
  document_type: string;
  corrected_document_id?: unknown;
  sale_id?: number | null;
  payload: InvoiceInput;
}

/**
 * Contents of a note. A credit note for the invoiced sale reverses the invoice as it was sent, even if the sale has changed
 * since. Any other note has its own contents, and goes to the customer of the invoice unless it names another.
 */
export function noteContentsOf(
  { document_type, sale_id, payload }: Note,
  invoice: DocumentRecord,
): InvoiceInput {
  if (document_type === 'CREDIT_NOTE' && sale_id && sale_id === invoice.sale_id) return invoice.payload;
  const customer = asJsonRecord(payload.customer);
  if (!isFinalConsumer(customer)) return payload;
  const { email, email_of_client } = customer;
  const otherAddress = email && !email_of_client ? { email, email_of_client: undefined } : {};
  return { ...payload, customer: { ...asJsonRecord(invoice.payload.customer), ...otherAddress } };
}

/** The invoice that a credit or debit note corrects. Note and invoice must belong to the same environment. */
export async function requireCorrectableInvoice(company: CompanyRecord, note: Note): Promise<DocumentRecord> {
  const { document_type, corrected_document_id: id, sale_id } = note;
  const invoice = id ? await requireDocument(company.company_id, id) : undefined;
  if (invoice?.document_type !== 'INVOICE' || invoice.status !== 'ACCEPTED') {
    throw new HttpError(400, 'Elige la factura aceptada que corrige esta nota.');
  }
  requireSameEnvironment(invoice, company);
  if (sale_id && invoice.sale_id && sale_id !== invoice.sale_id) {
    const invoiced = await PosSale.findByKey(invoice.sale_id, { columns: ['invoice_number'] });
    throw new HttpError(409, `Esta factura es de la venta ${invoiced?.invoice_number}.`, { field: 'sale' });
  }
  if (document_type === 'CREDIT_NOTE') {
    await requireRemainder(invoice, summaryOf({ payload: noteContentsOf(note, invoice) }).total_amount);
  }
  return invoice;
}

/** Refuses a credit note over more than its invoice, or than earlier notes have left of it. */
async function requireRemainder(invoice: DocumentRecord, amount: number) {
  const remainder = (await findRemainders([invoice], mayHaveArrived)).get(invoice);
  if (isNothing(remainder)) {
    throw new HttpError(409, 'Esta factura ya tiene notas crédito por todo su valor.');
  }
  const cents = remainder ?? toCents(summaryOf(invoice).total_amount);
  // One cent of difference can result from rounding several notes.
  if (toCents(amount) <= cents + 1) return;
  const left = formatMoney(cents / 100, 'COP');
  throw new HttpError(
    409,
    `De esta factura solo quedan ${left} por acreditar. Haz la nota por ese valor, sin elegir la venta.`,
  );
}

/** Prevents a test document from being sent as a real one, or from changing one. */
export function requireSameEnvironment({ environment }: DocumentRecord, { dian_environment }: CompanyRecord) {
  if (environment === dian_environment) return;
  throw new HttpError(409, 'Este documento se envió en otro ambiente de la DIAN.');
}

export async function requireDocument(companyId: number, id: unknown): Promise<DocumentRecord> {
  const document = await findCompanyRecord(DianDocument, id, companyId);
  if (document?.is_practice === invoicingChannel().isPractice) return document;
  throw new HttpError(404, 'Este documento no existe.');
}
