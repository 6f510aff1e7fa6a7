import { isRecipient } from '../../../shared/email.ts';
import {
  DEFAULT_SUBJECT,
  defaultInvoiceEmailTemplate,
  fillInvoiceEmail,
  fillInvoiceEmailSubject,
} from '../../../shared/invoiceEmail.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Client } from '../../model/catalog/client.ts';
import type { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { asJsonRecord, readKey } from '../../utils/input.ts';
import { issueTimeOf, summaryOf } from './invoiceMapping.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';
import { textOf } from './taxValues.ts';

export type MailSettings = RecordOf<typeof DianSettings>;

/** E-mail address of the customer. For an address that came from a client of the shop, the client's present one. */
export async function findCustomerEmail({
  payload,
  company_id,
}: Pick<DocumentRecord, 'payload' | 'company_id'>) {
  const customer = asJsonRecord(payload.customer);
  const client_id = readKey(customer.email_of_client) ?? 0;
  const client = await Client.findOne({ where: { client_id, company_id }, columns: ['email'] });
  return textOf((client ?? customer).email)?.trim();
}

/** E-mail with an accepted invoice, without its attachments. */
export async function composeInvoiceEmail(
  document: DocumentRecord,
  own: MailSettings,
  company: CompanyRecord,
) {
  const name = own.smtp_from_name || company.name;
  const from = [own.smtp_from_email, own.smtp_user, company.email].find(isAddress);
  const to = await findCustomerEmail(document);
  if (!from) throw new HttpError(400, 'Falta el correo del remitente.');
  if (!isAddress(to)) throw new HttpError(400, 'El correo del cliente no es una dirección válida.');
  const values = valuesOf(document, name);
  return {
    from: { name, address: from },
    to: { name: '', address: to },
    // The same for every attempt, so that mail programs recognize a duplicate if a seemingly failed attempt arrived.
    messageId: `<${document.submission_key}@${from.split('@')[1]}>`,
    subject: fillInvoiceEmailSubject(own.invoice_email_subject_template || DEFAULT_SUBJECT, values),
    html: fillInvoiceEmail(
      own.invoice_email_html_template || defaultInvoiceEmailTemplate,
      values,
      own.invoice_email_logo_url,
    ),
  };
}

const isAddress = (text: string | null | undefined): text is string => isRecipient(text ?? '');

function valuesOf(document: DocumentRecord, company_name: string) {
  const { customer_name, total_amount } = summaryOf(document);
  return {
    company_name,
    customer_name,
    invoice_number: document.full_number ?? '',
    total_amount: `$ ${total_amount.toLocaleString('es-CO')}`,
    uuid: document.uuid ?? '',
    issue_date: dayOf(issueTimeOf(document)),
  };
}

/** Date for customers, such as "10/03/2026". */
const dayOf = (instant: string) =>
  formatBusinessDateTime(new Date(instant)).slice(0, 10).split('-').reverse().join('/');
