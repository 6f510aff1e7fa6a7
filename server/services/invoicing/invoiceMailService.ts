import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { below } from '../../lib/model/conditions.ts';
import { ownNetwork } from '../../lib/ownNetwork.ts';
import { MailError, sendMail } from '../../lib/sendMail.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getCompany } from '../access/companyService.ts';
import { findOwnerCompany } from '../ownershipService.ts';
import { attachmentsOf } from './invoiceFiles.ts';
import { customerAddress, invoiceMessage, type MailSettings } from './invoiceMessage.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

/** Whether mailing the document to its customer is this server's work, or that of the billing service. */
export async function planMail(document: DocumentRecord): Promise<'WAITING' | null> {
  const { company_id, document_type, is_practice } = document;
  if (document_type !== 'INVOICE' || is_practice || !customerAddress(document)) return null;
  return (await DianSettings.count({ company_id, smtp_enabled: true })) > 0 ? 'WAITING' : null;
}

/** In milliseconds. An attempt that is older was broken off with its server, and another one may begin. */
const LONGEST_ATTEMPT = 15 * 60_000;
/** How long a mail server may look at a message before it takes it; nobody waits meanwhile. */
const PATIENCE = 5 * 60_000;

const longAgo = () => formatBusinessDateTime(new Date(Date.now() - LONGEST_ATTEMPT));

export function emailStatusOf({ environment, email_status, email_started_at }: ListedDocument) {
  // What is only tried out is no client's business.
  if (environment === 'HABILITATION') return null;
  return email_status === 'SENDING' && (email_started_at ?? '') < longAgo() ? 'WAITING' : email_status;
}

/**
 * Mails an accepted invoice that waits for it. Of all who ask, the database lets one begin. Nobody waits for the mail
 * server, and whatever it says, the invoice stays accepted.
 */
export const mailAccepted = (document: DocumentRecord) =>
  db.afterCommit(async () => {
    if (document.status !== 'ACCEPTED' || emailStatusOf(document) !== 'WAITING') return;
    const begun = await DianDocument.update(
      { email_status: 'SENDING', email_started_at: formatBusinessDateTime() },
      {
        dian_document_id: document.dian_document_id,
        or: [{ email_status: 'WAITING' }, { email_status: 'SENDING', email_started_at: below(longAgo()) }],
      },
    );
    if (begun) deliver(document).catch(error => console.error('What became of an e-mail was lost:', error));
  });

async function deliver(document: DocumentRecord) {
  const outcome = await mail(document).then(
    missing => ({ email_status: 'SENT', email_note: noteOn(missing) }) as const,
    error => ({ email_status: 'WAITING', email_note: reasonOf(error) }) as const,
  );
  await DianDocument.update(outcome, { dian_document_id: document.dian_document_id });
}

/** Gives the kinds of the files that it had to leave out. */
async function mail(document: DocumentRecord): Promise<string[]> {
  const { company_id } = document;
  const own = (await DianSettings.findOne({ where: { company_id } })) as MailSettings;
  const { attachments, missing } = attachmentsOf(document, own);
  const message = invoiceMessage(document, own, await getCompany(company_id));
  // What stands beside the server belongs to the company that runs it.
  const barred = company_id === (await findOwnerCompany()) ? undefined : ownNetwork;
  await sendMail({ ...accountOf(own), barred }, { ...message, attachments }, PATIENCE);
  return missing;
}

const USUAL_PORT = 465;
/** Here a conversation begins in the clear and is encrypted before the password is told. */
const SUBMISSION_PORT = 587;

function accountOf({ smtp_host: host, smtp_port, smtp_secure, smtp_user, smtp_password }: MailSettings) {
  if (!host) throw new HttpError(400, 'Falta el host SMTP.');
  const port = smtp_port ?? USUAL_PORT;
  const isEncrypted = smtp_secure ?? true;
  return {
    host,
    port,
    secure: isEncrypted && port !== SUBMISSION_PORT,
    requireTLS: isEncrypted,
    user: smtp_user,
    password: smtp_password,
  };
}

const noteOn = (missing: string[]) =>
  missing.length > 0
    ? `El servicio de facturación no entregó estos archivos: ${missing.join(', ').toUpperCase()}.`
    : null;

const TROUBLES: Record<string, string> = {
  EAUTH: 'El servidor de correo no aceptó el usuario o la clave.',
  EENVELOPE: 'El servidor de correo no aceptó la dirección del cliente o la del remitente.',
  EMESSAGE: 'El servidor de correo no aceptó el mensaje.',
  ERR_IP_BLOCKED: 'El host SMTP está en la red del servidor. Solo puede usarlo la empresa que lo administra.',
};
const NO_ANSWER = 'El servidor de correo no respondió. Revisa el host, el puerto y SSL / TLS.';

/** In the words of the shop: what a mail server says may repeat what it was told. */
function reasonOf(error: unknown): string {
  if (error instanceof MailError) return TROUBLES[error.trouble ?? ''] ?? NO_ANSWER;
  if (error instanceof HttpError) return error.message;
  console.error('An e-mail could not be written:', error);
  return 'No se pudo preparar el correo.';
}
