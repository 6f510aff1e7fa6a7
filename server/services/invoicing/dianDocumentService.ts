import { DOCUMENT_TYPES, isNote } from '../../../shared/documentTypes.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { type JsonRecord, recordOf } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findSaleKey, getSaleById } from '../sales/saleReading.ts';
import { invoiceOf, invoiceOfSale } from './documentForm.ts';
import { serve } from './documentList.ts';
import { findNumber } from './documentNumbers.ts';
import { mayHaveArrived } from './documentStages.ts';
import {
  lockCompany,
  newDocument,
  requireCorrected,
  requireDocument,
  requireOnlyInvoice,
} from './documents.ts';
import type { InvoiceInput } from './invoiceMapping.ts';
import { refuseSample } from './invoiceSample.ts';
import { invoicingChannel } from './invoicingChannel.ts';
import { refresh, sendOnce } from './submission.ts';

export async function createDocument(companyId: number, form: JsonRecord, userId: number) {
  const payload = invoiceOf(recordOf(form.payload));
  refuseSample(await getCompany(companyId), { payload });
  return storeDocument(companyId, form, { payload, created_by: userId });
}

export async function createFromSale(companyId: number, saleId: unknown, form: JsonRecord, userId: number) {
  const sale = await requireSale(await findSaleKey(saleId, companyId), companyId, form.document_type);
  const payload = invoiceOfSale(sale, recordOf(form.payload));
  return storeDocument(companyId, form, { payload, sale_id: sale.sale_id, created_by: userId });
}

/** The invoice of a sale that was cancelled later is taken back with a note. */
async function requireSale(saleId: number, companyId: number, documentType: unknown = 'INVOICE') {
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
  const corrected = isNote(type)
    ? await requireCorrected(issuer, { document_type: type, corrected_document_id })
    : undefined;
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
  return serve(document);
}

/** The billing service signs a document as it sends it; here it is made sure that it can. */
export async function signDocument(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  if (!mayHaveArrived(document)) {
    await invoicingChannel().requireReady(await getCompany(companyId));
    const { dian_document_id } = document;
    await DianDocument.update({ status: 'READY' }, { dian_document_id, status: 'DRAFT' });
  }
  return serve(document);
}

export async function sendDocument(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  if (!mayHaveArrived(document)) refuseSample(await getCompany(companyId), document);
  return serve(await sendOnce(document, () => findCurrent(companyId, id)));
}

/** Until its invoice goes out, a sale can be opened again or cancelled. */
async function findCurrent(companyId: number, id: unknown) {
  const document = await requireDocument(companyId, id);
  // What a credit note takes back stays as it was invoiced.
  if (!document.sale_id || document.document_type === 'CREDIT_NOTE') return document;
  // Whoever changes or cancels the sale at this moment comes before it goes out, or learns that it did.
  await PosSale.findByKey(document.sale_id, { lock: true });
  const sale = await requireSale(document.sale_id, companyId, document.document_type);
  if (mayHaveArrived(document)) return document;
  const { customer: _, ...current } = invoiceOfSale(sale, {});
  await document.save({ payload: { ...document.payload, ...current } });
  return document;
}

export async function refreshStatus(companyId: number, id: unknown) {
  return serve(await refresh(await requireDocument(companyId, id)));
}
