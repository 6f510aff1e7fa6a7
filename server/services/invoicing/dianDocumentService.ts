import { toCents } from '../../../shared/amounts.ts';
import { DOCUMENT_TYPES, isNote } from '../../../shared/documentTypes.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { asJsonRecord, type JsonRecord, readNumber } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findSaleId, getSaleById } from '../sales/saleReading.ts';
import { findCustomerEmail } from './composeInvoiceEmail.ts';
import { findNextNumber } from './dianDocumentNumbers.ts';
import {
  lockCompany,
  newDocumentColumns,
  noteContentsOf,
  requireCorrectableInvoice,
  requireDocument,
  requireNoOtherInvoice,
} from './documentChecks.ts';
import { findDocumentForClient } from './documentList.ts';
import { mayHaveArrived } from './documentStages.ts';
import { clientOf, customerOf, FINAL_CONSUMER, isFinalConsumer } from './invoiceCustomer.ts';
import { invoiceFromForm, invoiceFromSale } from './invoiceFromForm.ts';
import type { InvoiceInput } from './invoiceMapping.ts';
import { needsNote, updateInvoicesOfSale } from './invoiceMismatch.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import { mailToOtherAddress } from './mailToOtherAddress.ts';
import { refuseSampleInvoice } from './refuseSampleInvoice.ts';
import { refreshDocument, sendOnce } from './submission.ts';

export async function createDocument(companyId: number, form: JsonRecord, userId: number) {
  const { document_type, corrected_document_id } = form;
  // A note that names no customer goes to that of its invoice.
  const unnamed = isNote(document_type) && { client: FINAL_CONSUMER };
  const payload = invoiceFromForm({ ...unnamed, ...asJsonRecord(form.payload) });
  await refuseSampleInvoice(await getCompany(companyId), { payload, corrected_document_id });
  return storeDocument(companyId, form, { payload, created_by: userId });
}

export async function createFromSale(companyId: number, saleId: unknown, form: JsonRecord, userId: number) {
  const { document_type = 'INVOICE' } = form;
  const sale = await requireInvoiceableSale(await findSaleId(saleId, companyId), companyId, document_type);
  const typed = asJsonRecord(form.payload);
  const mailed =
    document_type === 'INVOICE' &&
    (await mailToOtherAddress(companyId, sale.sale_id, asJsonRecord(typed.client)));
  if (mailed) return findDocumentForClient(mailed);
  const payload = invoiceFromSale(sale, typed);
  return storeDocument(companyId, form, { payload, sale_id: sale.sale_id, created_by: userId });
}

/** Refuses an invoice for a cancelled sale. Credit notes stay possible, to reverse an invoice sent before. */
async function requireInvoiceableSale(saleId: number, companyId: number, documentType: unknown) {
  const sale = await getSaleById(saleId, companyId);
  if (sale.status !== 'CANCELLED' || documentType !== 'INVOICE') return sale;
  throw new HttpError(409, 'La venta está anulada.');
}

async function storeDocument(
  companyId: number,
  { document_type = 'INVOICE', auto_sign, corrected_document_id }: JsonRecord,
  draft: { payload: InvoiceInput; sale_id?: number; created_by: number },
) {
  const type = DOCUMENT_TYPES.find(known => known === document_type);
  if (!type) throw new HttpError(400, 'Este tipo de documento no existe.');
  const issuer = await getCompany(companyId);
  const note = { ...draft, document_type: type, corrected_document_id };
  const corrected = isNote(type) ? await requireCorrectableInvoice(issuer, note) : undefined;
  if (auto_sign) await invoicingChannel().requireReady(issuer);
  const document = await db.transaction(async () => {
    const company = await lockCompany(companyId);
    const replaced = type === 'INVOICE' ? await requireNoOtherInvoice(company, draft.sale_id) : undefined;
    await replaced?.destroy();
    const held_number = await findNextNumber(company, replaced);
    const status = auto_sign ? 'READY' : 'DRAFT';
    const created = await DianDocument.create({
      ...newDocumentColumns(company, held_number),
      ...draft,
      ...(corrected && { payload: noteContentsOf(note, corrected) }),
      document_type: type,
      corrected_document_id: corrected?.dian_document_id,
      due: corrected && !needsNote(corrected) ? 'UNASKED' : null,
      status,
    });
    // From now on, the new invoice itself tells what is missing, no longer the one that it replaces.
    if (type === 'INVOICE') await updateInvoicesOfSale(created);
    return created;
  });
  return findDocumentForClient(document);
}

/** Checks that the document can be signed and marks it as ready. The billing service signs it while sending. */
export async function signDocument(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  if (!mayHaveArrived(document)) {
    await invoicingChannel().requireReady(await getCompany(companyId));
    const { dian_document_id } = document;
    await DianDocument.update({ status: 'READY' }, { dian_document_id, status: 'DRAFT' });
  }
  return findDocumentForClient(document);
}

/** `seenTotal` is the total that the user has seen. Requests of older clients lack it. */
export async function sendDocument(companyId: number, id: unknown, seenTotal?: unknown) {
  const document = await requireDocument(companyId, id);
  if (!mayHaveArrived(document)) await refuseSampleInvoice(await getCompany(companyId), document);
  return findDocumentForClient(
    await sendOnce(document, () => refreshFromSale(companyId, id, readNumber(seenTotal))),
  );
}

/** Updates an unsent document with its sale, which may have been changed or cancelled since. */
async function refreshFromSale(companyId: number, id: unknown, seenTotal: number | undefined) {
  const document = await requireDocument(companyId, id);
  // A credit note keeps the contents of the invoice that it reverses.
  if (!document.sale_id || document.document_type === 'CREDIT_NOTE') return document;
  // The lock makes a simultaneous change of the sale finish first, or see that the invoice was sent.
  await PosSale.findByKey(document.sale_id, { lock: true });
  const sale = await requireInvoiceableSale(document.sale_id, companyId, document.document_type);
  if (mayHaveArrived(document)) return document;
  if (seenTotal !== undefined && toCents(seenTotal) !== toCents(sale.total_amount)) {
    throw new HttpError(409, 'El total de la venta cambió. Revísalo y envía el documento de nuevo.');
  }
  const current = invoiceFromSale(sale, {});
  const customer = await findCurrentCustomer(document, current);
  await document.save({ payload: { ...document.payload, ...current, customer } });
  return document;
}

/** Customer of an unsent document. Refuses data that was typed when its sale had another client. */
async function findCurrentCustomer(document: DocumentRecord, current: InvoiceInput) {
  const customer = asJsonRecord(document.payload.customer);
  // Documents of earlier versions do not contain the client.
  const { client_id = current.client_id } = document.payload;
  if (client_id === current.client_id) {
    // Earlier versions did not normalize the identification number.
    const normalized = customerOf(clientOf(customer));
    return { ...customer, ...normalized, email: await findCustomerEmail(document) };
  }
  if (isFinalConsumer(customer)) return current.customer;
  throw new HttpError(409, CLIENT_CHANGED);
}

const CLIENT_CHANGED =
  'El cliente de la venta cambió. Crea el documento de nuevo en Ajustes avanzados, Pruebas.';

export async function refreshStatus(companyId: number, id: unknown) {
  return findDocumentForClient(await refreshDocument(await requireDocument(companyId, id)));
}
