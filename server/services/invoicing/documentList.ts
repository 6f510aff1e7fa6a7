import { db } from '../../lib/database.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { asJsonRecord, readKey } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findReplacements } from '../sales/replacedSales.ts';
import { findNumberCheck, isOfCancelledSaleSql } from './dianDocumentNumbers.ts';
import { findRemainders, isAccepted, mayHaveArrived, UNCLEAR_STATUSES } from './documentStages.ts';
import { clientOf } from './invoiceCustomer.ts';
import { emailStatusOf } from './invoiceMailService.ts';
import { summaryOf } from './invoiceMapping.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

const MAX_DOCUMENTS = 100;

/** Documents of the company: first those that need something, then the newest. Practice mode has its own list. */
export const listDocuments = (company_id: number, limit: unknown) =>
  findDocumentsForClient({ company_id }, Math.min(readKey(limit) ?? MAX_DOCUMENTS, MAX_DOCUMENTS));

/** Reads a document again, in the format of `listDocuments`. */
export async function findDocumentForClient({ company_id, dian_document_id }: DocumentRecord) {
  const [served] = await findDocumentsForClient({ company_id, dian_document_id }, 1);
  return served;
}

/**
 * Invoices that a note can correct: the accepted ones of the current environment. Those that no longer match their sale
 * are first.
 */
export async function listCorrectableInvoices(company_id: number) {
  const { dian_environment: environment } = await getCompany(company_id);
  const { isPractice: is_practice } = invoicingChannel();
  return DianDocument.findAll({
    where: { company_id, is_practice, environment, status: 'ACCEPTED', document_type: 'INVOICE' },
    columns: ['dian_document_id', 'full_number'],
    first: { due: ['CREDIT_NOTE', 'BOTH'] },
    order: { dian_document_id: 'desc' },
  });
}

interface Selection {
  company_id: number;
  dian_document_id?: number;
}

async function findDocumentsForClient(selection: Selection, limit: number) {
  const company = await getCompany(selection.company_id);
  const urgencies = new Map(await findInOrder(selection, company, limit));
  const documents = await findWithSales([...urgencies.keys()]);
  const hasValidNumber = await findNumberCheck(company);
  const remainders = await findRemainders(documents.filter(isAccepted), isAccepted);
  const saleToInvoiceOf = await findSalesToInvoice(documents, company);
  return documents.map(document => {
    const remainder = remainders.get(document);
    const urgency = urgencies.get(document.dian_document_id);
    const isDue = urgency === DUE;
    const { sale, payload } = document;
    const replaced_by = sale && saleToInvoiceOf(sale);
    // Invoices of earlier versions do not contain the client.
    const { client_id = sale?.client_id } = payload;
    return {
      ...columnsForClient(document),
      sale: sale && { ...sale, replaced_by },
      is_of_other_client: client_id !== (replaced_by ?? sale)?.client_id,
      // Gets its number when it is sent.
      ...(!mayHaveArrived(document) && !hasValidNumber(document) && { full_number: null }),
      ...(remainder !== undefined && { corrected_amount: remainder / 100 }),
      needs_attention: urgency !== 0,
      is_needed: document.due !== 'NOTHING' && !isOfCancelledSale(document),
      credit_note_due: isDue && document.due !== 'NEW_INVOICE',
      new_invoice_due: isDue && document.due !== 'CREDIT_NOTE',
    };
  });
}

/**
 * Returns a function that names the sale by which a cancelled one was replaced: the first without an invoice, or else the
 * newest; null if there is none.
 */
async function findSalesToInvoice(documents: Listed[], { dian_environment: environment }: CompanyRecord) {
  const sales = documents.flatMap(({ sale }) => sale ?? []);
  const replacementsOf = await findReplacements(sales);
  const { isPractice: is_practice } = invoicingChannel();
  const sale_id = sales.flatMap(replacementsOf).map(replacement => replacement.sale_id);
  const invoices = await DianDocument.findAll({
    where: { sale_id, document_type: 'INVOICE', environment, is_practice },
    columns: ['sale_id'],
  });
  const invoiced = new Set(invoices.map(invoice => invoice.sale_id));
  return (sale: (typeof sales)[number]) => {
    const replacements = replacementsOf(sale);
    return replacements.find(each => !invoiced.has(each.sale_id)) ?? replacements.at(-1) ?? null;
  };
}

/** Urgency of an invoice that needs what its column `due` says. */
const DUE = 3;

/**
 * SQL value that sorts the list: above 0 if a document needs something. Missing credit notes and invoices come before
 * everything else, because the shop pays tax on cancelled sales. Documents that wait for an answer or an e-mail come last,
 * because there may be hundreds. Nothing is needed by documents that were only tests, or that were replaced or whose sale
 * was cancelled, if they were never sent or the billing service does not have them.
 */
const urgencySql = `CASE
  WHEN environment <> :environment THEN 0
  WHEN due = 'NEW_INVOICE' OR (status = 'ACCEPTED' AND due IN ('CREDIT_NOTE', 'BOTH')) THEN ${DUE}
  WHEN status = 'ACCEPTED' THEN CASE
    WHEN email_status IN ('WAITING', 'SENDING') AND environment <> 'HABILITATION' THEN 1
    ELSE 0 END
  WHEN (is_submitted = 0 OR status = 'NOT_FOUND') AND (due = 'NOTHING' OR ${isOfCancelledSaleSql}) THEN 0
  WHEN status IN ('DRAFT', :unclear) THEN 2
  ELSE 1 END`;

/** Keys of documents, each with its urgency. Reads only an index, because the rows contain whole invoices. */
async function findInOrder(
  { company_id, dian_document_id }: Selection,
  { dian_environment: environment }: CompanyRecord,
  limit: number,
) {
  return (await db.selectArrays(
    `SELECT dian_document_id, ${urgencySql} AS urgency FROM dian_documents
     WHERE company_id = :company_id AND is_practice = :is_practice
       ${dian_document_id ? 'AND dian_document_id = :dian_document_id' : ''}
     ORDER BY urgency DESC, dian_document_id DESC LIMIT :limit`,
    {
      company_id,
      dian_document_id,
      environment,
      limit,
      is_practice: invoicingChannel().isPractice,
      unclear: UNCLEAR_STATUSES,
    },
  )) as [key: number, urgency: number][];
}

const findWithSales = (keys: number[]) =>
  DianDocument.findByKeys(keys, {
    without: ['files'],
    include: {
      sale: {
        columns: ['sale_id', 'original_sale_id', 'invoice_number', 'client_id', 'total_amount', 'status'],
      },
    },
  });

type Listed = Awaited<ReturnType<typeof findWithSales>>[number];

const columnsForClient = (document: Listed) => ({
  ...document.toJSON(),
  created_at: businessInstant(document.created_at),
  sent_at: document.sent_at && businessInstant(document.sent_at),
  email_status: emailStatusOf(document),
  ...summaryOf(document),
  client: clientOf(asJsonRecord(document.payload.customer)),
  ...(document.sale && showsSaleTotal(document) && { total_amount: document.sale.total_amount }),
});

/** Like `isOfCancelledSaleSql`. */
const isOfCancelledSale = ({ document_type, sale_id, sale }: Listed) =>
  document_type === 'INVOICE' && sale_id !== null && (!sale || sale.status === 'CANCELLED');

/** An unsent document shows the current total of its sale, unless it reverses an invoice. */
const showsSaleTotal = (document: Listed) =>
  document.document_type !== 'CREDIT_NOTE' && !mayHaveArrived(document);
