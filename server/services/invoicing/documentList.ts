import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { readKey } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findStages, mayHaveArrived } from './documentStages.ts';
import { emailStatusOf } from './invoiceMailService.ts';
import { summaryOf } from './invoiceMapping.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';

const MAX_DOCUMENTS = 100;

/** Documents of the company, newest first. Practice mode has its own list. */
export const listDocuments = (company_id: number, limit: unknown) =>
  findDocumentsForClient({ company_id }, Math.min(readKey(limit) ?? MAX_DOCUMENTS, MAX_DOCUMENTS));

/** Reads a document again, in the format of `listDocuments`. */
export async function findDocumentForClient({ company_id, dian_document_id }: DocumentRecord) {
  const [served] = await findDocumentsForClient({ company_id, dian_document_id }, 1);
  return served;
}

async function findDocumentsForClient(
  where: { company_id: number; dian_document_id?: number },
  limit: number,
) {
  const documents = await findWithSales(where, limit);
  const { dian_environment } = await getCompany(where.company_id);
  const ofCancelled = documents.filter(
    ({ sale, document_type, environment }) =>
      sale?.status === 'CANCELLED' && document_type === 'INVOICE' && environment === dian_environment,
  );
  const stages = await findStages(ofCancelled);
  const due = new Set(stages.flatMap(({ invoice, stage }) => (stage === 'accepted' ? invoice : [])));
  return documents.map(document => ({ ...columnsForClient(document), credit_note_due: due.has(document) }));
}

const findWithSales = (where: object, limit: number) =>
  DianDocument.findAll({
    where: { ...where, is_practice: invoicingChannel().isPractice },
    without: ['files'],
    include: { sale: { columns: ['invoice_number', 'total_amount', 'status'] } },
    order: { dian_document_id: 'desc' },
    limit,
  });

type Listed = Awaited<ReturnType<typeof findWithSales>>[number];

const columnsForClient = (document: Listed) => ({
  ...document.toJSON(),
  created_at: businessInstant(document.created_at),
  sent_at: document.sent_at && businessInstant(document.sent_at),
  // A released number may belong to another document by now.
  ...(!document.held_number && { full_number: null }),
  email_status: emailStatusOf(document),
  ...summaryOf(document),
  ...(document.sale && showsSaleTotal(document) && { total_amount: document.sale.total_amount }),
});

/** An unsent invoice shows the current total of its sale. */
const showsSaleTotal = (document: Listed) =>
  document.document_type === 'INVOICE' && !mayHaveArrived(document);
