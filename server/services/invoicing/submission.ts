import { isNote } from '../../../shared/documentTypes.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { inTurn } from '../../lib/inTurn.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getCompany } from '../access/companyService.ts';
import { DianBillingError } from './billingClient.ts';
import { findNumber, seriesOf } from './documentNumbers.ts';
import { mayHaveArrived, STAGES, stageOf } from './documentStages.ts';
import {
  lockCompany,
  requireCorrected,
  requireDocument,
  requireOnlyInvoice,
  requireSameEnvironment,
} from './documents.ts';
import { mailAccepted, planMail } from './invoiceMailService.ts';
import { type DocumentRecord, invoicingChannel } from './invoicingChannel.ts';
import { record, recordFailure } from './outcomes.ts';
import type { CompanyRecord } from './remoteCompany.ts';

type Finding = () => Promise<DocumentRecord>;

/**
 * Hands a document to the billing service. Whoever presses again, or has lost the answer, learns what has become of the
 * first time; where nobody can tell, the same document goes out once more. `find` reads it as it may go out;
 * without it, it goes out as it is stored.
 */
export function sendOnce(given: DocumentRecord, find?: Finding): Promise<DocumentRecord> {
  const { company_id, dian_document_id } = given;
  // Another invoice of its sale may have taken its place.
  const findStored = () => requireDocument(company_id, dian_document_id);
  return inTurn(`dian document ${dian_document_id}`, async () => {
    const document = await findStored();
    const known = mayHaveArrived(document) ? await stateOfFirst(document) : undefined;
    if (known && STAGES[stageOf(known)].sending !== 'repeats') return known;
    const channel = invoicingChannel();
    const company = await channel.requireReady(await getCompany(company_id));
    const claimed = await claim(known ?? document, find ?? findStored);
    try {
      return await record(claimed, await channel.send(company, claimed));
    } catch (error) {
      throw error instanceof HttpError ? await recordFailure(claimed, error) : error;
    }
  });
}

/** From here on the document may have arrived, whatever happens to this server. */
function claim({ company_id, is_submitted }: DocumentRecord, find: Finding): Promise<DocumentRecord> {
  return db.transaction(async () => {
    const company = await lockCompany(company_id);
    const document = await find();
    const { sending } = STAGES[stageOf(document)];
    // Another server of the shop may have been asked to send it, too, or somebody has learned what became of it.
    if (document.is_submitted !== is_submitted || sending === 'tells') {
      throw new HttpError(409, 'Este documento ya se está enviando. Consulta el estado.');
    }
    const isRepeated = sending === 'repeats';
    if (isRepeated) requireSameEnvironment(document, company);
    await document.save({
      ...(isRepeated ? { is_repeated: true } : await firstTry(document, company)),
      is_submitted: true,
      status: 'SENDING',
      validation_errors: null,
      dian_response: null,
      files: null,
    });
    return document;
  });
}

/** What is settled once: the billing service may know the document by it when it is sent again. */
async function firstTry(document: DocumentRecord, company: CompanyRecord) {
  const { document_type, sale_id } = document;
  if (document_type === 'INVOICE') await requireOnlyInvoice(company, sale_id);
  if (isNote(document_type)) await requireCorrected(company, document);
  return {
    ...(await numberAgain(document, company)),
    email_status: await planMail(document),
    environment: company.dian_environment,
    is_repeated: false,
    sent_at: formatBusinessDateTime(),
    ...NOTHING_TOLD,
  };
}

/** By these the billing service knew a try that it has refused. */
const NOTHING_TOLD = { uuid: null, dian_track_id: null, zip_file_name: null };

/** A document that lost its number, or got it under a prefix that the company has no more, needs one again. */
async function numberAgain(document: DocumentRecord, company: CompanyRecord) {
  const { prefix } = seriesOf(company);
  const isNumbered = document.held_number !== null && document.prefix === prefix;
  if (isNumbered || document.full_number === null) return {};
  const held_number = await findNumber(company, document);
  return { prefix, held_number, full_number: prefix + held_number };
}

/**
 * What is known stands where the billing service does not tell more. What nobody knows can go out again, for it does so
 * as it was.
 */
export async function stateOfFirst(document: DocumentRecord): Promise<DocumentRecord> {
  if (document.status === 'ACCEPTED') {
    await mailAccepted(document);
    return document;
  }
  try {
    return (await ask(document)) ?? document;
  } catch (error) {
    if (error instanceof DianBillingError) return document;
    throw error;
  }
}

/** Asks what has become of a document. That nobody can tell proves nothing. */
async function ask(document: DocumentRecord): Promise<DocumentRecord | undefined> {
  const reply = await invoicingChannel().findState(await getCompany(document.company_id), document);
  return reply === undefined ? undefined : record(document, reply);
}

export async function refresh(document: DocumentRecord): Promise<DocumentRecord> {
  if (!mayHaveArrived(document)) return document;
  const known = await ask(document);
  if (known) return known;
  const canGoAgain = stageOf(document) === 'unclear' && !(await isOfCancelledSale(document));
  throw new HttpError(404, canGoAgain ? SEND_AGAIN : NOT_FOUND);
}

/** Only a credit note still goes out for it. */
const isOfCancelledSale = async ({ document_type, sale_id }: DocumentRecord) =>
  document_type !== 'CREDIT_NOTE' &&
  sale_id !== null &&
  (await PosSale.count({ sale_id, status: 'CANCELLED' })) > 0;

const NOT_FOUND = 'El servicio de facturación no encuentra el documento.';
const SEND_AGAIN =
  'El servicio de facturación no encuentra el documento. Envíalo de nuevo en Ajustes avanzados, Enviadas: conserva su número.';
