import { randomUUID } from 'node:crypto';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { Company } from '../../model/access/company.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { findOwn } from '../ownRecords.ts';
import { seriesOf } from './documentNumbers.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

/** Whoever gives a number or sends a document of the company waits for the one before. */
export const lockCompany = async (companyId: number) =>
  (await Company.findByKey(companyId, { lock: true })) as CompanyRecord;

export const newDocument = (company: CompanyRecord, held_number: number | null) => ({
  ...seriesOf(company),
  environment: company.dian_environment,
  held_number,
  full_number: held_number ? `${company.numbering_prefix ?? ''}${held_number}` : null,
  submission_key: randomUUID(),
});

/** Until it is known whether it did, or was refused. */
export const mayHaveArrived = ({ sent_at, status }: Pick<DocumentRecord, 'sent_at' | 'status'>) =>
  Boolean(sent_at) && status !== 'REJECTED';

/** A sale has one invoice, unless that was refused. */
export async function requireOnlyInvoice(sale_id: number | null | undefined) {
  const invoice =
    sale_id &&
    (await DianDocument.findOne({
      where: {
        sale_id,
        document_type: 'INVOICE',
        is_practice: invoicingChannel().isPractice,
        status: not('REJECTED'),
      },
    }));
  if (invoice) throw new HttpError(409, `Esta venta ya tiene la factura ${invoice.full_number}.`);
}

/** The invoice that a credit or debit note corrects. */
export async function requireAcceptedInvoice(companyId: number, id: unknown): Promise<DocumentRecord> {
  const invoice = id ? await requireDocument(companyId, id) : undefined;
  if (invoice?.document_type === 'INVOICE' && invoice.status === 'ACCEPTED') return invoice;
  throw new HttpError(400, 'Elige la factura aceptada que corrige esta nota.');
}

export async function requireDocument(companyId: number, id: unknown): Promise<DocumentRecord> {
  const document = await findOwn(DianDocument, id, companyId);
  if (document?.is_practice === invoicingChannel().isPractice) return document;
  throw new HttpError(404, 'Este documento no existe.');
}
