import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { below } from '../../lib/model/conditions.ts';
import { privateNetworks } from '../../lib/privateNetworks.ts';
import { MailError, sendMail } from '../../lib/sendMail.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { getCompany } from '../access/companyService.ts';
import { findOwnerCompany } from '../ownershipService.ts';
import { composeInvoiceEmail, findCustomerEmail, type MailSettings } from './composeInvoiceEmail.ts';
import { attachmentsOf } from './invoiceFiles.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

/**
 * WAITING if this server mails the invoice to its customer. Null if the billing service does, or no e-mail is needed.
 */
export async function findInitialEmailStatus(
  document: Pick<DocumentRecord, 'company_id' | 'document_type' | 'is_practice' | 'payload'>,
): Promise<'WAITING' | null> {
  const { company_id, document_type, is_practice } = document;
  if (document_type !== 'INVOICE' || is_practice || !(await findCustomerEmail(document))) return null;
  return (await DianSettings.count({ company_id, smtp_enabled: true })) > 0 ? 'WAITING' : null;
}

/** After this time, in milliseconds, an attempt counts as interrupted by a server stop, and a new one may start. */
const ATTEMPT_TIMEOUT_MS = 15 * 60_000;
/** Mail servers may scan a message for minutes before they accept it. No request waits for this. */
const SMTP_TIMEOUT_MS = 5 * 60_000;

const oldestRunningStart = () => formatBusinessDateTime(new Date(Date.now() - ATTEMPT_TIMEOUT_MS));

export function emailStatusOf({ environment, email_status, email_started_at }: ListedDocument) {
  // Test documents are not mailed to customers.
  if (environment === 'HABILITATION') return null;
  return email_status === 'SENDING' && (email_started_at ?? '') < oldestRunningStart()
    ? 'WAITING'
    : email_status;
}

/**
 * Mails an accepted invoice whose e-mail is pending. The conditional update ensures that only one process sends it.
 * Runs in the background, and a mail error does not affect the invoice.
 */
export const mailAcceptedInvoice = (document: DocumentRecord) =>
  db.afterCommit(async () => {
    if (document.status !== 'ACCEPTED' || emailStatusOf(document) !== 'WAITING') return;
    const begun = await DianDocument.update(
      { email_status: 'SENDING', email_started_at: formatBusinessDateTime() },
      {
        dian_document_id: document.dian_document_id,
        or: [
          { email_status: 'WAITING' },
          { email_status: 'SENDING', email_started_at: below(oldestRunningStart()) },
        ],
      },
    );
    if (begun)
      mailAndStoreStatus(document).catch(error => console.error('What became of an e-mail was lost:', error));
  });

async function mailAndStoreStatus(document: DocumentRecord) {
  const outcome = await mailInvoice(document).then(
    missing => ({ email_status: 'SENT', email_note: missingFilesNote(missing) }) as const,
    error => ({ email_status: 'WAITING', email_note: errorMessageOf(error) }) as const,
  );
  await DianDocument.update(outcome, { dian_document_id: document.dian_document_id });
}

/** Returns the types of the files that are missing in the e-mail. */
async function mailInvoice(document: DocumentRecord): Promise<string[]> {
  const { company_id } = document;
  const own = (await DianSettings.findOne({ where: { company_id } })) as MailSettings;
  const { attachments, missing } = attachmentsOf(document, own);
  const message = await composeInvoiceEmail(document, own, await getCompany(company_id));
  // Only the company that operates the server may use mail servers in its local network.
  const barred = company_id === (await findOwnerCompany()) ? undefined : privateNetworks;
  await sendMail({ ...smtpAccountOf(own), barred }, { ...message, attachments }, SMTP_TIMEOUT_MS);
  return missing;
}

const DEFAULT_PORT = 465;
/** Connections to this port start unencrypted and switch to TLS (STARTTLS) before the password is sent. */
const SUBMISSION_PORT = 587;

function smtpAccountOf({ smtp_host: host, smtp_port, smtp_secure, smtp_user, smtp_password }: MailSettings) {
  if (!host) throw new HttpError(400, 'Falta el host SMTP.');
  const port = smtp_port ?? DEFAULT_PORT;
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

const missingFilesNote = (missing: string[]) =>
  missing.length > 0
    ? `El servicio de facturación no entregó estos archivos: ${missing.join(', ').toUpperCase()}.`
    : null;

const MAIL_ERRORS: Record<string, string> = {
  EAUTH: 'El servidor de correo no aceptó el usuario o la clave.',
  EENVELOPE: 'El servidor de correo no aceptó la dirección del cliente o la del remitente.',
  EMESSAGE: 'El servidor de correo no aceptó el mensaje.',
  ERR_IP_BLOCKED: 'El host SMTP está en la red del servidor. Solo puede usarlo la empresa que lo administra.',
};
const NO_ANSWER = 'El servidor de correo no respondió. Revisa el host, el puerto y SSL / TLS.';

/** A fixed message for the user, because the mail server's own text may repeat credentials. */
function errorMessageOf(error: unknown): string {
  if (error instanceof MailError) return MAIL_ERRORS[error.trouble ?? ''] ?? NO_ANSWER;
  if (error instanceof HttpError) return error.message;
  console.error('An e-mail could not be written:', error);
  return 'No se pudo preparar el correo.';
}
