import { randomUUID } from 'node:crypto';
import { db } from '../../lib/database.ts';
import type { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import {
  DianBillingError,
  documentIn,
  explanationIn,
  messagesIn,
  requireUnderstood,
  statusIn,
} from './billingClient.ts';
import { filesIn, withoutFiles } from './invoiceFiles.ts';
import { mailAcceptedInvoice } from './invoiceMailService.ts';
import { updateAfterAcceptance } from './invoiceMismatch.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import { textOf } from './taxValues.ts';

type DocumentChanges = Partial<DocumentRecord>;

/** Stores the billing service's response to a document. */
export async function storeReply(given: DocumentRecord, reply: unknown): Promise<DocumentRecord> {
  const answer = documentIn(reply);
  requireUnderstood(reply, ...Object.values(answer));
  const status = statusIn(reply) ?? REPLY_LOST.status;
  const errors = errorsIn(reply);
  const document = await saveChanges(given, current => ({
    status,
    uuid: readShortText(answer.uuid ?? answer.cufe) ?? current.uuid,
    dian_track_id: readShortText(answer.dian_track_id ?? answer.zip_key) ?? current.dian_track_id,
    zip_file_name: readShortText(answer.zip_file_name) ?? current.zip_file_name,
    validation_errors: errors,
    dian_response: withoutFiles(reply),
    // Later responses may contain only the status, so earlier files are kept.
    files: { ...current.files, ...filesIn(answer) },
    ...(status === 'REJECTED' && refusedChangesOf(current, errors)),
  }));
  await mailAcceptedInvoice(document);
  return document;
}

function errorsIn(reply: unknown) {
  const { validation_errors, errors } = documentIn(reply);
  const state = statusIn(reply);
  const told = validation_errors ?? errors;
  if (!state) return told ?? [explanationIn(reply)];
  // Messages about other documents, such as "Documento recibido", are no errors.
  return told ?? (['REJECTED', 'ERROR'].includes(state) ? messagesIn(reply) : []);
}

const readShortText = (value: unknown) =>
  typeof value === 'object' ? undefined : textOf(value)?.slice(0, 255);

/** Stores the result of a failed attempt. Returns the error for the user. */
export async function storeFailure(given: DocumentRecord, error: HttpError): Promise<HttpError> {
  const { isRefusal, mayHaveArrived } =
    error instanceof DianBillingError ? error : { isRefusal: true, mayHaveArrived: false };
  const errors = [error.message];
  const { is_repeated } = await saveChanges(given, current => {
    if (isRefusal) return refusedChangesOf(current, errors);
    return { ...(mayHaveArrived || current.is_repeated ? REPLY_LOST : NOT_SENT), validation_errors: errors };
  });
  if (!isRefusal || !is_repeated) return error;
  const { details } = error as DianBillingError;
  return new DianBillingError(`${error.message} ${lookUpHint(given)}`, error.status, { details });
}

const REPLY_LOST = { status: 'ERROR' };
const NOT_SENT = { status: 'READY', is_submitted: false, sent_at: null };

/**
 * A refusal releases the number and gives the next attempt a new key, unless an earlier attempt may have been accepted.
 */
const refusedChangesOf = (document: DocumentRecord, errors: unknown): DocumentChanges =>
  document.is_repeated
    ? { status: 'REJECTED', validation_errors: [lookUpHint(document), errors] }
    : {
        status: 'REJECTED',
        validation_errors: errors,
        is_submitted: false,
        held_number: null,
        submission_key: randomUUID(),
      };

const lookUpHint = ({ full_number, submission_key }: DocumentRecord) =>
  `El primer envío pudo llegar: busca ${full_number ?? submission_key} en el servicio de facturación antes de facturar lo mismo otra vez.`;

/**
 * Saves changes unless they would overwrite ACCEPTED with another status. Ignores late responses to a refused attempt,
 * whose `submission_key` has been replaced.
 */
function saveChanges(given: DocumentRecord, outcomeOf: (current: DocumentRecord) => DocumentChanges) {
  const { dian_document_id, submission_key } = given;
  return db.transaction(async () => {
    const document = await DianDocument.findOne({ where: { dian_document_id, submission_key }, lock: true });
    if (!document) return given;
    const outcome = outcomeOf(document);
    if (document.status !== 'ACCEPTED' || outcome.status === 'ACCEPTED') await document.save(outcome);
    if (document.status === 'ACCEPTED') await updateAfterAcceptance(document);
    return document;
  });
}
