import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { readText, recordOf } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { requireUnderstood } from './billingClient.ts';
import { serve } from './documentList.ts';
import { mayHaveArrived } from './documentStages.ts';
import { requireDocument } from './documents.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import { record } from './outcomes.ts';
import { stateOfFirst } from './submission.ts';

/** What the tax authority says of a submission, and the document that it was, if it is one of the company. */
export async function validateZipKey(companyId: number, zipKey: unknown, documentId: unknown) {
  const key = readText(zipKey)?.trim();
  if (!key) throw new HttpError(400, 'Ingresa un ZipKey para validar');
  await lookForLostKeys(companyId);
  const document = await findSubmitted(companyId, key, documentId);
  const reply = await invoicingChannel().findZipKeyState(await getCompany(companyId), key);
  const { data } = recordOf(reply);
  const answer = recordOf(recordOf(data).response ?? data ?? reply);
  const { is_valid, status_description, status_message } = answer;
  requireUnderstood(reply, is_valid, status_description, status_message);
  const response = { is_valid: String(is_valid).toLowerCase(), status_description, status_message };
  if (!document) return { response };
  const isAccepted = response.is_valid === 'true';
  const told = await record(document, { ...answer, status: isAccepted ? 'ACCEPTED' : document.status });
  // An answer of "no" may only mean "not yet": the state of the document tells.
  return { response, document: await serve(isAccepted ? told : await stateOfFirst(told)) };
}

const MOST_LOST = 5;

/**
 * A lost answer took the key with it, and a try that was refused later has another one or none. The state of the
 * document tells what has become of it, and under which key.
 */
async function lookForLostKeys(company_id: number) {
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
    limit: MOST_LOST,
  });
  await Promise.all(lost.map(stateOfFirst));
}

/**
 * The document that went out under the key. Of several in one submission it is the one that is asked for, or else the
 * newest that is undecided. One that is named may have lost the answer that told its key.
 */
async function findSubmitted(company_id: number, dian_track_id: string, documentId: unknown) {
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
