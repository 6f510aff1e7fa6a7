import { isNote } from '../../../shared/documentTypes.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { runExclusive } from '../../lib/runExclusive.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getCompany } from '../access/companyService.ts';
import { DianBillingError } from './billingClient.ts';
import { findNextNumber, findNumberCheck, seriesOf } from './dianDocumentNumbers.ts';
import {
  lockCompany,
  requireCorrectableInvoice,
  requireDocument,
  requireNoOtherInvoice,
  requireSameEnvironment,
} from './documentChecks.ts';
import { findDocumentForClient } from './documentList.ts';
import { mayHaveArrived, STAGES, stageOf } from './documentStages.ts';
import { findInitialEmailStatus, mailAcceptedInvoice } from './invoiceMailService.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';
import { storeFailure, storeReply } from './sendingOutcome.ts';

type FindDocument = () => Promise<DocumentRecord>;

/**
 * Sends a document, idempotently: if an earlier attempt may have arrived, queries its status first, and resends the
 * identical document only if that stays unclear. `find` reads the document in its current state before sending. By
 * default, it is sent as stored.
 */
export function sendOnce(given: DocumentRecord, find?: FindDocument): Promise<DocumentRecord> {
  const { company_id, dian_document_id } = given;
  // A newer invoice of the sale may have replaced the document.
  const findStored = () => requireDocument(company_id, dian_document_id);
  return runExclusive(`dian document ${dian_document_id}`, async () => {
    const document = await findStored();
    const known = mayHaveArrived(document) ? await tryRefreshDocument(document) : undefined;
    if (known && STAGES[stageOf(known)].onSend !== 'resend') return known;
    const channel = invoicingChannel();
    const company = await channel.requireReady(await getCompany(company_id));
    const claimed = await markAsSending(known ?? document, find ?? findStored);
    try {
      return await storeReply(claimed, await channel.send(company, claimed));
    } catch (error) {
      throw error instanceof HttpError ? await storeFailure(claimed, error) : error;
    }
  });
}

/** Marks the document as possibly sent before the request, so that this is known even after a server crash. */
function markAsSending(
  { company_id, is_submitted }: DocumentRecord,
  find: FindDocument,
): Promise<DocumentRecord> {
  return db.transaction(async () => {
    const company = await lockCompany(company_id);
    const document = await find();
    const { onSend } = STAGES[stageOf(document)];
    // Another server process may have sent the document, or updated its status, in the meantime.
    if (document.is_submitted !== is_submitted || onSend === 'query') {
      throw new HttpError(409, 'Este documento ya se está enviando. Consulta el estado.');
    }
    if (document.due === 'NOTHING') throw new HttpError(409, 'Esta nota ya no hace falta.');
    const isRepeated = onSend === 'resend';
    if (isRepeated) requireSameEnvironment(document, company);
    await document.save({
      ...(isRepeated ? { is_repeated: true } : await newTryColumns(document, company)),
      is_submitted: true,
      status: 'SENDING',
      validation_errors: null,
      dian_response: null,
      files: null,
    });
    return document;
  });
}

/** Columns that are fixed at the first attempt, because the billing service may identify a resent document by them. */
async function newTryColumns(document: DocumentRecord, company: CompanyRecord) {
  const { document_type, sale_id } = document;
  if (document_type === 'INVOICE') await requireNoOtherInvoice(company, sale_id);
  if (isNote(document_type)) await requireCorrectableInvoice(company, document);
  return {
    ...(await renewNumberIfNeeded(document, company)),
    email_status: await findInitialEmailStatus(document),
    environment: company.dian_environment,
    is_repeated: false,
    sent_at: formatBusinessDateTime(),
    ...NO_REMOTE_KEYS,
  };
}

/** Clears the billing service's identifiers of a refused attempt. */
const NO_REMOTE_KEYS = { uuid: null, dian_track_id: null, zip_file_name: null };

async function renewNumberIfNeeded(document: DocumentRecord, company: CompanyRecord) {
  const hasValidNumber = await findNumberCheck(company);
  if (document.full_number === null || hasValidNumber(document)) return {};
  const { prefix } = seriesOf(company);
  const held_number = await findNextNumber(company, document);
  return { prefix, held_number, full_number: prefix + held_number };
}

/**
 * Updates the status from the billing service. Returns the stored document if the service fails or does not know it.
 */
export async function tryRefreshDocument(document: DocumentRecord): Promise<DocumentRecord> {
  if (document.status === 'ACCEPTED') {
    await mailAcceptedInvoice(document);
    return document;
  }
  try {
    return (await requestStatus(document)) ?? document;
  } catch (error) {
    if (error instanceof DianBillingError) return document;
    throw error;
  }
}

/** Queries the document's status. Null or undefined if it is unknown, as from `findState`. */
async function requestStatus(document: DocumentRecord): Promise<DocumentRecord | null | undefined> {
  const reply = await invoicingChannel().findState(await getCompany(document.company_id), document);
  return reply === undefined || reply === null ? reply : storeReply(document, reply);
}

export async function refreshDocument(document: DocumentRecord): Promise<DocumentRecord> {
  if (!mayHaveArrived(document)) return document;
  const known = await requestStatus(document);
  if (known) return known;
  if (stageOf(document) === 'unclear') {
    const isNeeded = (await findDocumentForClient(document))?.is_needed;
    if (isNeeded) throw new HttpError(404, SEND_AGAIN);
    const { dian_document_id, status } = document;
    // The list no longer asks for it, unless its sale is restored.
    if (known === null) await DianDocument.update({ status: 'NOT_FOUND' }, { dian_document_id, status });
  }
  throw new HttpError(404, NOT_FOUND);
}

const NOT_FOUND = 'El servicio de facturación no encuentra el documento.';
const SEND_AGAIN =
  'El servicio de facturación no encuentra el documento. Envíalo de nuevo en Ajustes avanzados, Enviadas: conserva su número.';
