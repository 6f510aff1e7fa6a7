import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { asJsonRecord } from '../../utils/input.ts';
import {
  callBillingApi,
  DianBillingError,
  messageIn,
  requireBillingUrl,
  requireSuccess,
  requireUnderstood,
  statusIn,
} from './billingClient.ts';
import { issueTimeOf, mapInvoice } from './invoiceMapping.ts';
import type { DocumentRecord, InvoicingChannel } from './invoicingChannel.ts';
import { hasValidCertificate, requireReady, storeReadiness } from './readiness.ts';
import { type CompanyRecord, ensureRemoteCompany, sendCompanyChanges } from './remoteCompany.ts';

/** Paths of the billing service, by document type. */
const PATHS: Record<DocumentRecord['document_type'], string> = {
  INVOICE: 'invoices',
  CREDIT_NOTE: 'credit-notes',
  DEBIT_NOTE: 'debit-notes',
  PAYROLL: 'payrolls',
  PAYROLL_ADJUSTMENT: 'payroll-adjustments',
};

function callCompanyApi(
  company: CompanyRecord,
  path: string,
  call: Partial<Parameters<typeof callBillingApi>[1]> = {},
) {
  const { dian_company_id, dian_api_key: apiKey } = company;
  return callBillingApi(`/api/dian/companies/${dian_company_id}/${path}`, { apiKey, ...call });
}

/** Statuses that mean "document unknown" or "status query not supported". A refused key arrives as 502. */
const UNKNOWN_DOCUMENT_STATUSES = [400, 404, 405, 410, 501, 502];

/** Null if the service itself says that it does not have the document. A 404 without JSON may come from a proxy. */
function noStateOf(error: unknown): null | undefined {
  if (!(error instanceof DianBillingError && UNKNOWN_DOCUMENT_STATUSES.includes(error.status))) throw error;
  return error.status === 404 && messageIn(asJsonRecord(error.details)) ? null : undefined;
}

const WITHOUT_MAIL = { send_email: false, email: undefined };
/** The billing service mails the invoice only if this server does not, and never in the test environment. */
const isMailedByBillingService = ({ email_status, environment }: DocumentRecord) =>
  !email_status && environment !== 'HABILITATION';

/** Reference of a note to the invoice that it corrects. */
async function billingReferenceOf({ corrected_document_id }: DocumentRecord) {
  const invoice = await DianDocument.findByKey(corrected_document_id);
  return invoice && { number: invoice.full_number, uuid: invoice.uuid, issue_date: issueTimeOf(invoice) };
}

/** Invoicing through the billing service. It signs a document in the same request that sends it. */
export const billingChannel: InvoicingChannel = {
  isPractice: false,

  async takeCertificate(company, { file, name, password }) {
    const linked = await ensureRemoteCompany(company);
    const body = new FormData();
    body.set('certificate', new Blob([new Uint8Array(file)]), name);
    body.set('password', password);
    const reply = requireSuccess(await callCompanyApi(linked, 'certificate', { method: 'POST', body }));
    await linked.save({
      dian_certificate_uploaded: true,
      dian_last_validation_at: formatBusinessDateTime(),
      dian_last_error: null,
    });
    return reply;
  },

  hasCertificate: hasValidCertificate,

  async requireReady(company) {
    requireBillingUrl();
    const linked = await sendCompanyChanges(company);
    requireReady(await storeReadiness(linked));
    return linked;
  },

  async send(company, document) {
    const body = {
      number: document.held_number ?? undefined,
      prefix: document.prefix || undefined,
      ...mapInvoice(document.payload),
      // Identical to the second when the document is sent again.
      issue_date: issueTimeOf(document),
      ...(!isMailedByBillingService(document) && WITHOUT_MAIL),
      billing_reference: await billingReferenceOf(document),
    };
    const headers = { 'Idempotency-Key': document.submission_key };
    const reply = await callCompanyApi(company, PATHS[document.document_type], {
      method: 'POST',
      body,
      headers,
    });
    // The document's status takes precedence over the `success` member of the response.
    return statusIn(reply) ? reply : requireSuccess(reply);
  },

  async findState(company, { submission_key }) {
    const reply = await callCompanyApi(company, `documents/${submission_key}`).catch(noStateOf);
    if (reply === null || statusIn(reply)) return reply;
    // Reports an error message such as "El certificado está vencido." instead of "document unknown".
    if (messageIn(reply) && asJsonRecord(reply).success !== false) requireUnderstood(reply);
    return undefined;
  },

  findZipKeyState: (company, zipKey) => callCompanyApi(company, `zipkeys/${encodeURIComponent(zipKey)}`),
};
