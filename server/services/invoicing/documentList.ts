import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { readKey } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findStages, mayHaveArrived } from './documentStages.ts';
import { emailStatusOf } from './invoiceMailService.ts';
import { summaryOf } from './invoiceMapping.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';

const MOST_LISTED = 100;

/** The documents of the company, the newest first. Those of practice are a list of their own. */
export const listDocuments = (company_id: number, limit: unknown) =>
  findServed({ company_id }, Math.min(readKey(limit) ?? MOST_LISTED, MOST_LISTED));

/** A document as the list shows it. */
export async function serve({ company_id, dian_document_id }: DocumentRecord) {
  const [served] = await findServed({ company_id, dian_document_id }, 1);
  return served;
}

async function findServed(where: { company_id: number; dian_document_id?: number }, limit: number) {
  const documents = await findListed(where, limit);
  const { dian_environment } = await getCompany(where.company_id);
  const ofCancelled = documents.filter(
    ({ sale, document_type, environment }) =>
      sale?.status === 'CANCELLED' && document_type === 'INVOICE' && environment === dian_environment,
  );
  const stages = await findStages(ofCancelled);
  const due = new Set(stages.flatMap(({ invoice, stage }) => (stage === 'accepted' ? invoice : [])));
  return documents.map(document => ({ ...servedAlone(document), credit_note_due: due.has(document) }));
}

const findListed = (where: object, limit: number) =>
  DianDocument.findAll({
    where: { ...where, is_practice: invoicingChannel().isPractice },
    without: ['files'],
    include: { sale: { columns: ['invoice_number', 'total_amount', 'status'] } },
    order: { dian_document_id: 'desc' },
    limit,
  });

type Listed = Awaited<ReturnType<typeof findListed>>[number];

const servedAlone = (document: Listed) => ({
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
const followsSale = (document: Listed) => document.document_type === 'INVOICE' && !mayHaveArrived(document);
