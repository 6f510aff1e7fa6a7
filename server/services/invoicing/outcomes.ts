import { randomUUID } from 'node:crypto';
import { db } from '../../lib/database.ts';
import type { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { answerOf, DianBillingError, explanationIn, requireUnderstood, stateIn } from './billingClient.ts';
import { filesIn, withoutFiles } from './invoiceFiles.ts';
import { mailAccepted } from './invoiceMailService.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import { textOf } from './taxValues.ts';

type Outcome = Partial<DocumentRecord>;

/** Keeps what the billing service said of a document. */
export async function record(given: DocumentRecord, reply: unknown): Promise<DocumentRecord> {
  const answer = answerOf(reply);
  requireUnderstood(reply, ...Object.values(answer));
  const status = stateIn(reply) ?? LOST.status;
  const errors = errorsIn(reply);
  const document = await settle(given, current => ({
    status,
    uuid: readLine(answer.uuid ?? answer.cufe) ?? current.uuid,
    dian_track_id: readLine(answer.dian_track_id ?? answer.zip_key) ?? current.dian_track_id,
    zip_file_name: readLine(answer.zip_file_name) ?? current.zip_file_name,
    validation_errors: errors,
    dian_response: withoutFiles(reply),
    // Later answers may only tell the state.
    files: { ...current.files, ...filesIn(answer) },
    ...(status === 'REJECTED' && refused(current, errors ?? withoutFiles(reply))),
  }));
  await mailAccepted(document);
  return document;
}

function errorsIn(reply: unknown) {
  const { validation_errors, errors } = answerOf(reply);
  const state = stateIn(reply);
  const told = validation_errors ?? errors;
  // An empty list: what else is said of an accepted document is no error.
  if (state === 'ACCEPTED') return told ?? [];
  return told ?? (state ? null : [explanationIn(reply)]);
}

const readLine = (value: unknown) => (typeof value === 'object' ? undefined : textOf(value)?.slice(0, 255));

/** Keeps what a failed try leaves behind, and gives the reason for whoever has pressed. */
export async function recordFailure(given: DocumentRecord, error: HttpError): Promise<HttpError> {
  const { isRefusal, mayHaveArrived } =
    error instanceof DianBillingError ? error : { isRefusal: true, mayHaveArrived: false };
  const errors = [error.message];
  const { is_repeated } = await settle(given, current => {
    if (isRefusal) return refused(current, errors);
    return { ...(mayHaveArrived || current.is_repeated ? LOST : UNSENT), validation_errors: errors };
  });
  if (!isRefusal || !is_repeated) return error;
  const { details } = error as DianBillingError;
  return new DianBillingError(`${error.message} ${whatToLookUp(given)}`, error.status, { details });
}

const LOST = { status: 'ERROR' };
const UNSENT = { status: 'READY', is_submitted: false, sent_at: null };

/** A refusal frees the number, and another try is another document, unless an earlier one may have been accepted. */
const refused = (document: DocumentRecord, errors: unknown): Outcome =>
  document.is_repeated
    ? { status: 'REJECTED', validation_errors: [whatToLookUp(document), errors] }
    : {
        status: 'REJECTED',
        validation_errors: errors,
        is_submitted: false,
        held_number: null,
        submission_key: randomUUID(),
      };

const whatToLookUp = ({ full_number, submission_key }: DocumentRecord) =>
  `El primer envío pudo llegar: busca ${full_number ?? submission_key} en el servicio de facturación antes de facturar lo mismo otra vez.`;

/**
 * What was accepted stays so, whatever is said of another try. After a refusal the next try has a key of its own, of
 * which an answer that comes late says nothing.
 */
function settle(given: DocumentRecord, outcomeOf: (current: DocumentRecord) => Outcome) {
  const { dian_document_id, submission_key } = given;
  return db.transaction(async () => {
    const document = await DianDocument.findOne({ where: { dian_document_id, submission_key }, lock: true });
    if (!document) return given;
    const outcome = outcomeOf(document);
    if (document.status !== 'ACCEPTED' || outcome.status === 'ACCEPTED') await document.save(outcome);
    return document;
  });
}
