import { asJsonRecord, type JsonRecord } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { findCustomerEmail } from './composeInvoiceEmail.ts';
import { findInvoicesOf, requireDocument } from './documentChecks.ts';
import { isFinalConsumer, normalizeIdentification } from './invoiceCustomer.ts';
import { findInitialEmailStatus, mailAcceptedInvoice } from './invoiceMailService.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import { textOf } from './taxValues.ts';

/**
 * Mails the accepted invoice of a sale again if another address was typed for its customer (`client`), and returns it.
 * Undefined if there is none, if the address is known, or if this server does not mail the invoices of the company.
 */
export async function mailToOtherAddress(
  company_id: number,
  sale_id: number,
  client: JsonRecord,
): Promise<DocumentRecord | undefined> {
  const email = textOf(client.email)?.trim();
  if (!email) return undefined;
  const invoices = await findInvoicesOf(await getCompany(company_id), sale_id);
  const accepted = invoices.find(({ stage }) => stage === 'accepted')?.invoice;
  if (accepted?.environment !== 'PRODUCTION' || accepted.email_status === 'SENDING') return undefined;
  const document = await requireDocument(company_id, accepted.dian_document_id);
  const { email_of_client: _, ...customer } = asJsonRecord(document.payload.customer);
  const { identification_number: id, type_document_identification_id: type } = customer;
  const { identification_number: typedId = id, document_type: typedType = type } = client;
  // Without a typed customer, the form contains the final consumer. Another customer must not get this invoice.
  const isSameCustomer =
    isFinalConsumer(client) ||
    normalizeIdentification(typedId, typedType).number === normalizeIdentification(id, type).number;
  if (!isSameCustomer || email === (await findCustomerEmail(document))) return undefined;
  const payload = { ...document.payload, customer: { ...customer, email } };
  const email_status = await findInitialEmailStatus({ ...document, payload });
  if (!email_status) return undefined;
  await document.save({ payload, email_status, email_note: null });
  await mailAcceptedInvoice(document);
  return document;
}
