import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { recordOf } from '../../utils/input.ts';
import {
  askBilling,
  DianBillingError,
  messageIn,
  requireBillingUrl,
  requireDone,
  requireUnderstood,
  stateIn,
} from './billingClient.ts';
import { issuedAt, mapInvoice } from './invoiceMapping.ts';
import type { DocumentRecord, InvoicingChannel } from './invoicingChannel.ts';
import { requireReady, storeReadiness } from './readiness.ts';
import { type CompanyRecord, ensureRemoteCompany, tellChanges } from './remoteCompany.ts';

/** Where the billing service takes each kind of document. */
const PATHS: Record<DocumentRecord['document_type'], string> = {
  INVOICE: 'invoices',
  CREDIT_NOTE: 'credit-notes',
  DEBIT_NOTE: 'debit-notes',
  PAYROLL: 'payrolls',
  PAYROLL_ADJUSTMENT: 'payroll-adjustments',
};

function ask(company: CompanyRecord, path: string, call: Partial<Parameters<typeof askBilling>[1]> = {}) {
  const { dian_company_id, dian_api_key: apiKey } = company;
  return askBilling(`/api/dian/companies/${dian_company_id}/${path}`, { apiKey, ...call });
}

/** So answers a service that does not know the document, or cannot be asked for one: 502 tells of a refused key. */
const UNKNOWN = [400, 404, 405, 410, 501, 502];

function whereUnknown(error: unknown): undefined {
  if (error instanceof DianBillingError && UNKNOWN.includes(error.status)) return;
  throw error;
}

const WITHOUT_MAIL = { send_email: false, email: undefined };
/** This server mails the customer, or nobody: what is only tried out is no client's business. */
const isMailedThere = ({ email_status, environment }: DocumentRecord) =>
  !email_status && environment !== 'HABILITATION';

/** How a note names the invoice that it corrects. */
async function referenceOf({ corrected_document_id }: DocumentRecord) {
  const invoice = await DianDocument.findByKey(corrected_document_id);
  return invoice && { number: invoice.full_number, uuid: invoice.uuid, issue_date: issuedAt(invoice) };
}

/** The billing service itself. It signs a document in the same step in which it sends it. */
export const billingChannel: InvoicingChannel = {
  isPractice: false,

  async takeCertificate(company, { file, name, password }) {
    const linked = await ensureRemoteCompany(company);
    const body = new FormData();
    body.set('certificate', new Blob([new Uint8Array(file)]), name);
    body.set('password', password);
    const reply = requireDone(await ask(linked, 'certificate', { method: 'POST', body }));
    await linked.save({
      dian_certificate_uploaded: true,
      dian_last_validation_at: formatBusinessDateTime(),
      dian_last_error: null,
    });
    return reply;
  },

  hasCertificate: async company => company.dian_certificate_uploaded,

  async requireReady(company) {
    requireBillingUrl();
    const linked = await tellChanges(company);
    requireReady(await storeReadiness(linked));
    return linked;
  },

  async send(company, document) {
    const body = {
      number: document.held_number ?? undefined,
      prefix: document.prefix || undefined,
      ...mapInvoice(document.payload),
      // Sent again, it is the same to the second.
      issue_date: issuedAt(document),
      ...(!isMailedThere(document) && WITHOUT_MAIL),
      billing_reference: await referenceOf(document),
    };
    const headers = { 'Idempotency-Key': document.submission_key };
    const reply = await ask(company, PATHS[document.document_type], { method: 'POST', body, headers });
    // What has become of the document counts more than whether the answer calls itself a success.
    return stateIn(reply) ? reply : requireDone(reply);
  },

  async findState(company, { submission_key }) {
    const reply = await ask(company, `documents/${submission_key}`).catch(whereUnknown);
    if (stateIn(reply)) return reply;
    // "El certificado está vencido." tells more than that nobody knows the document.
    if (messageIn(reply) && recordOf(reply).success !== false) requireUnderstood(reply);
    return undefined;
  },

  findZipKeyState: (company, zipKey) => ask(company, `zipkeys/${encodeURIComponent(zipKey)}`),
};
