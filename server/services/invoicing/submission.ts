import { randomUUID } from 'node:crypto';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { inTurn } from '../../lib/inTurn.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getCompany } from '../access/companyService.ts';
import { answerOf, DianBillingError, requireUnderstood } from './billingClient.ts';
import { findNumber } from './documentNumbers.ts';
import { lockCompany, mayHaveArrived, requireOnlyInvoice } from './documents.ts';
import { filesIn, withoutFiles } from './invoiceFiles.ts';
import { mailAccepted, planMail } from './invoiceMailService.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';
import { textOf } from './taxValues.ts';

/**
 * Hands a document to the billing service, once: whoever presses again, or has lost the answer, learns what has become
 * of the first time. `find` reads the document when its turn has come.
 */
export function sendOnce(documentId: number, find: () => Promise<DocumentRecord>): Promise<DocumentRecord> {
  return inTurn(`dian document ${documentId}`, async () => {
    const document = await find();
    if (document.is_submitted) return stateOfFirst(document);
    const channel = invoicingChannel();
    const company = await channel.requireReady(await getCompany(document.company_id));
    await claim(document, company);
    try {
      return await record(document, await channel.send(company, document));
    } catch (error) {
      if (isRefusal(error))
        await document.save({ ...REFUSED, ...released(), validation_errors: [error.message] });
      throw error;
    }
  });
}

const REFUSED = { status: 'REJECTED' };

const isRefusal = (error: unknown): error is HttpError =>
  error instanceof DianBillingError ? error.isRefusal : error instanceof HttpError;

/** Only a clear refusal frees the number. Another attempt is another document to the billing service. */
const released = () => ({ is_submitted: false, held_number: null, submission_key: randomUUID() });

/** From here on the document may have arrived, whatever happens to this server. */
function claim(document: DocumentRecord, { company_id, dian_environment }: CompanyRecord) {
  return db.transaction(async () => {
    const company = await lockCompany(company_id);
    await requireUnsent(document);
    const again = document.status === REFUSED.status ? await numberAgain(document, company) : {};
    // The billing service may know the document already, with what it was told of the mail.
    const plan = mayHaveArrived(document) ? {} : { email_status: await planMail(document) };
    await document.save({
      ...again,
      ...plan,
      environment: dian_environment,
      is_submitted: true,
      status: 'SENDING',
      sent_at: formatBusinessDateTime(),
      validation_errors: null,
      dian_response: null,
      files: null,
    });
  });
}

/** Another server of the shop may have been asked to send it, too. */
async function requireUnsent({ dian_document_id }: DocumentRecord) {
  if (await DianDocument.count({ dian_document_id, is_submitted: false })) return;
  throw new HttpError(409, 'Este documento ya se está enviando. Consulta el estado.');
}

/** Meanwhile another document may have got the number, or the sale another invoice. */
async function numberAgain(document: DocumentRecord, company: CompanyRecord) {
  const { company_id, is_practice, prefix, full_number } = document;
  if (document.document_type === 'INVOICE') await requireOnlyInvoice(document.sale_id);
  const earlier = Number(full_number?.slice(prefix.length));
  const held_number = await findNumber(company, { company_id, is_practice, prefix }, earlier);
  return { held_number, full_number: prefix + held_number };
}

/** What is known stands, also when the billing service does not answer now. */
async function stateOfFirst(document: DocumentRecord) {
  if (document.status === 'ACCEPTED') {
    await mailAccepted(document);
    return document;
  }
  const known = document.dian_response;
  const current = await refresh(document).catch(error => {
    if (known) return document;
    throw error;
  });
  if (current.is_submitted || current.status === REFUSED.status) return current;
  throw new DianBillingError(NOT_ARRIVED.validation_errors[0], 502);
}

/** It keeps its number and its key: should it still arrive, the billing service knows it again. */
const NOT_ARRIVED = {
  is_submitted: false,
  status: 'READY',
  validation_errors: ['El servicio de facturación no recibió el documento. Envíalo de nuevo.'],
} as const;

/** Asks what has become of a document that was handed over. */
export async function refresh(document: DocumentRecord): Promise<DocumentRecord> {
  if (!document.is_submitted) return document;
  const reply = await invoicingChannel().findState(await getCompany(document.company_id), document);
  if (reply !== undefined) return record(document, reply);
  if (document.dian_response)
    throw new HttpError(404, 'El servicio de facturación no encuentra el documento.');
  await document.save(NOT_ARRIVED);
  return document;
}

/** Keeps what the billing service said of a document. */
export async function record(document: DocumentRecord, reply: unknown): Promise<DocumentRecord> {
  const answer = answerOf(reply);
  requireUnderstood(...Object.values(answer));
  const status = textOf(answer.status)?.toUpperCase().slice(0, 30) ?? 'SENT';
  await document.save({
    status,
    uuid: readLine(answer.uuid ?? answer.cufe) ?? document.uuid,
    dian_track_id: readLine(answer.dian_track_id ?? answer.zip_key) ?? document.dian_track_id,
    zip_file_name: readLine(answer.zip_file_name) ?? document.zip_file_name,
    // An empty list: what else is said of an accepted document is no error.
    validation_errors: answer.validation_errors ?? answer.errors ?? (status === 'ACCEPTED' ? [] : null),
    dian_response: withoutFiles(reply),
    // Later answers may only tell the state.
    files: { ...document.files, ...filesIn(answer) },
    ...(status === REFUSED.status && released()),
  });
  await mailAccepted(document);
  return document;
}

const readLine = (value: unknown) => (typeof value === 'object' ? undefined : textOf(value)?.slice(0, 255));
