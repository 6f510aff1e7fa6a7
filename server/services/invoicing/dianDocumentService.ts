import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { DOCUMENT_TYPES, isNote } from '../../utils/documentTypes.ts';
import { readKey, readText } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findSaleKey, getSaleById } from '../sales/saleReading.ts';
import { membersOf, requireUnderstood } from './billingClient.ts';
import { invoiceOf, invoiceOfSale } from './documentForm.ts';
import { findNumber } from './documentNumbers.ts';
import {
  lockCompany,
  mayHaveArrived,
  newDocument,
  requireAcceptedInvoice,
  requireDocument,
  requireOnlyInvoice,
} from './documents.ts';
import { emailStatusOf } from './invoiceMailService.ts';
import { type InvoiceInput, summaryOf } from './invoiceMapping.ts';
import { refuseSample } from './invoiceSample.ts';
import { invoicingChannel, type ListedDocument } from './invoicingChannel.ts';
import { record } from './outcomes.ts';
import { refresh, sendOnce } from './submission.ts';

const MOST_LISTED = 100;

/** The documents of the company, the newest first. Those of practice are a list of their own. */
export async function listDocuments(company_id: number, limit: unknown) {
  const documents = await DianDocument.findAll({
    where: { company_id, is_practice: invoicingChannel().isPractice },
    without: ['files'],
    include: { sale: { columns: ['invoice_number', 'total_amount'] } },
    order: { dian_document_id: 'desc' },
    limit: Math.min(readKey(limit) ?? MOST_LISTED, MOST_LISTED),
  });
  return documents.map(served);
}

interface WithSale {
  sale?: { total_amount: number } | null;
}

const served = (document: ListedDocument & WithSale) => ({
  ...document.toJSON(),
  created_at: businessInstant(document.created_at),
  sent_at: document.sent_at && businessInstant(document.sent_at),
  // A number that it gave back can be that of another document.
  ...(!document.held_number && { full_number: null }),
  email_status: emailStatusOf(document),
  ...summaryOf(document),
  ...(document.sale && followsSale(document) && { total_amount: document.sale.total_amount }),
});

/** Until it goes out, an invoice holds what its sale does. */
const followsSale = (document: ListedDocument) =>
  document.document_type === 'INVOICE' && !mayHaveArrived(document);

interface Form {
  document_type?: unknown;
  payload?: unknown;
  auto_sign?: unknown;
  corrected_document_id?: unknown;
}

export async function createDocument(companyId: number, form: Form, userId: number) {
  const payload = invoiceOf(membersOf(form.payload));
  refuseSample(await getCompany(companyId), { payload });
  return storeDocument(companyId, form, { payload, created_by: userId });
}

export async function createFromSale(companyId: number, saleId: unknown, form: Form, userId: number) {
  const sale = await requireSale(await findSaleKey(saleId, companyId), companyId, form.document_type);
  const payload = invoiceOfSale(sale, membersOf(form.payload));
  return storeDocument(companyId, form, { payload, sale_id: sale.sale_id, created_by: userId });
}

/** The invoice of a sale that was cancelled later is taken back with a note. */
async function requireSale(saleId: number, companyId: number, documentType: unknown = 'INVOICE') {
  const sale = await getSaleById(saleId, companyId);
  if (sale.status !== 'CANCELLED' || documentType !== 'INVOICE') return sale;
  throw new HttpError(409, 'La venta está anulada.');
}

interface Draft {
  payload: InvoiceInput;
  sale_id?: number;
  created_by: number;
}

async function storeDocument(
  companyId: number,
  { document_type = 'INVOICE', auto_sign, corrected_document_id }: Form,
  draft: Draft,
) {
  const type = DOCUMENT_TYPES.find(known => known === document_type);
  if (!type) throw new HttpError(400, 'Este tipo de documento no existe.');
  const issuer = await getCompany(companyId);
  const corrected = isNote(type) ? await requireAcceptedInvoice(issuer, corrected_document_id) : undefined;
  // Whoever credits a sale takes back its invoice, whatever has become of the sale since.
  const isTakenBack = type === 'CREDIT_NOTE' && draft.sale_id && corrected?.sale_id === draft.sale_id;
  if (auto_sign) await invoicingChannel().requireReady(issuer);
  const document = await db.transaction(async () => {
    const company = await lockCompany(companyId);
    const replaced = type === 'INVOICE' ? await requireOnlyInvoice(company, draft.sale_id) : undefined;
    await replaced?.destroy();
    const held_number = await findNumber(company, replaced);
    const status = auto_sign ? 'READY' : 'DRAFT';
    return DianDocument.create({
      ...newDocument(company, held_number),
      ...draft,
      ...(isTakenBack && { payload: corrected.payload }),
      document_type: type,
      corrected_document_id: corrected?.dian_document_id,
      status,
    });
  });
  return served(document);
}

/** The billing service signs a document as it sends it; here it is made sure that it can. */
export async function signDocument(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  if (mayHaveArrived(document)) return served(document);
  await invoicingChannel().requireReady(await getCompany(companyId));
  await DianDocument.update(
    { status: 'READY' },
    { dian_document_id: document.dian_document_id, status: 'DRAFT' },
  );
  return served(await requireDocument(companyId, id));
}

export async function sendDocument(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  if (!mayHaveArrived(document)) refuseSample(await getCompany(companyId), document);
  return served(await sendOnce(document.dian_document_id, () => findCurrent(companyId, id)));
}

/** Until its invoice goes out, a sale can be opened again or cancelled. */
async function findCurrent(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  // What a credit note takes back stays as it was invoiced.
  if (!document.sale_id || document.document_type === 'CREDIT_NOTE') return document;
  const sale = await requireSale(document.sale_id, companyId, document.document_type);
  if (mayHaveArrived(document)) return document;
  const { customer: _, ...current } = invoiceOfSale(sale, {});
  await document.save({ payload: { ...document.payload, ...current } });
  return document;
}

export async function refreshStatus(companyId: number, id: unknown) {
  return served(await refresh(await requireDocument(companyId, id)));
}

/** What the tax authority says of a submission, and the document that it was, if it is one of the company. */
export async function validateZipKey(companyId: number, zipKey: unknown, documentId: unknown) {
  const key = readText(zipKey);
  if (!key) throw new HttpError(400, 'Ingresa un ZipKey para validar');
  const channel = invoicingChannel();
  const document = documentId
    ? await requireDocument(companyId, documentId)
    : await DianDocument.findOne({
        where: { company_id: companyId, is_practice: channel.isPractice, dian_track_id: key },
      });
  const reply = await channel.findZipKeyState(await getCompany(companyId), key);
  const { data } = membersOf(reply);
  const answer = membersOf(membersOf(data).response ?? data ?? reply);
  const { is_valid, status_description, status_message } = answer;
  requireUnderstood(is_valid, status_description, status_message);
  const response = { is_valid: String(is_valid).toLowerCase(), status_description, status_message };
  const isItsKey = document && mayHaveArrived(document) && [null, key].includes(document.dian_track_id);
  if (!isItsKey) return { response };
  // An answer of "no" may only mean "not yet".
  const status = response.is_valid === 'true' ? 'ACCEPTED' : document.status;
  return { response, document: served(await record(document, { ...answer, status })) };
}
