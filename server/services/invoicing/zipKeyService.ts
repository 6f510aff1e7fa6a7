import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { asJsonRecord, readText } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { requireUnderstood } from './billingClient.ts';
import { requireDocument } from './documentChecks.ts';
import { findDocumentForClient } from './documentList.ts';
import { mayHaveArrived } from './documentStages.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import { storeReply } from './sendingOutcome.ts';
import { tryRefreshDocument } from './submission.ts';

/** Queries the tax authority's result for a submission, and updates its document if it belongs to the company. */
export async function validateZipKey(companyId: number, zipKey: unknown, documentId: unknown) {
  const key = readText(zipKey)?.trim();
  if (!key) throw new HttpError(400, 'Ingresa un ZipKey para validar');
  await refreshDocumentsWithoutKey(companyId);
  const document = await findDocumentOfZipKey(companyId, key, documentId);
  const reply = await invoicingChannel().findZipKeyState(await getCompany(companyId), key);
  const { data } = asJsonRecord(reply);
  const answer = asJsonRecord(asJsonRecord(data).response ?? data ?? reply);
  const { is_valid, status_description, status_message } = answer;
  requireUnderstood(reply, is_valid, status_description, status_message);
  const response = { is_valid: String(is_valid).toLowerCase(), status_description, status_message };
  if (!document) return { response };
  const isAccepted = response.is_valid === 'true';
  const told = await storeReply(document, { ...answer, status: isAccepted ? 'ACCEPTED' : document.status });
  // A negative result may only mean "not processed yet", so the document's own status decides.
  return {
    response,
    document: await findDocumentForClient(isAccepted ? told : await tryRefreshDocument(told)),
  };
}

const MAX_REFRESHED = 5;

/**
 * Updates documents without a valid ZipKey: it was lost with the response, or belongs to an attempt that was refused.
 * Their status response contains the current key.
 */
async function refreshDocumentsWithoutKey(company_id: number) {
  const lost = await DianDocument.findAll({
    where: {
      company_id,
      is_practice: invoicingChannel().isPractice,
      or: [
        { status: ['ERROR', 'SENDING'], dian_track_id: null },
        { status: 'REJECTED', is_submitted: true },
      ],
    },
    order: { dian_document_id: 'desc' },
    limit: MAX_REFRESHED,
  });
  await Promise.all(lost.map(tryRefreshDocument));
}

/**
 * Document that was submitted with the ZipKey. If a submission contains several, prefers the requested one, then the
 * newest undecided one. The requested document also matches if the response with its key was lost.
 */
async function findDocumentOfZipKey(company_id: number, dian_track_id: string, documentId: unknown) {
  const named = documentId ? await requireDocument(company_id, documentId) : undefined;
  const submitted = await DianDocument.findAll({
    where: { company_id, is_practice: invoicingChannel().isPractice, dian_track_id },
    order: { dian_document_id: 'desc' },
  });
  if (submitted.length === 0)
    return named?.dian_track_id === null && mayHaveArrived(named) ? named : undefined;
  const known = submitted.filter(mayHaveArrived);
  const isNamed = (document: DocumentRecord) => document.dian_document_id === named?.dian_document_id;
  const isOpen = ({ status }: DocumentRecord) => status !== 'ACCEPTED';
  return known.find(isNamed) ?? known.find(isOpen) ?? known[0];
}
