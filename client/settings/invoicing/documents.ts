import type { DianDocument as Model } from '../../../server/model/invoicing/dianDocument.ts';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import type { Row } from '../../shell/records/apiTypes.ts';
import type { Translate } from '../../shell/texts/translator.ts';

interface InvoicedSale {
  sale_id: number;
  invoice_number: string;
}

/** Known states are "ACCEPTED", "REJECTED" and "ERROR". Any other state is displayed as it is. */
export type DianDocument = Row<typeof Model> & {
  customer_name: string;
  /** The customer, in the format of the form that creates a document. */
  client: Partial<Record<string, string>>;
  /** True if the sale, or the one by which it was replaced, belongs to another client now. */
  is_of_other_client: boolean;
  total_amount: number;
  /** Total with its accepted credit and debit notes; missing without such notes. */
  corrected_amount?: number;
  /** The invoiced sale. */
  sale?: (InvoicedSale & { status: string; replaced_by: InvoicedSale | null }) | null;
  /** True until the document is accepted, its e-mail sent and its credit note made. Such documents are listed first. */
  needs_attention: boolean;
  /** False for an invoice of a cancelled sale, and for a note if another replaced it or its sale is as it was. */
  is_needed: boolean;
  /** True if an accepted invoice, with its notes, does not match its sale, and no credit note has reversed it yet. */
  credit_note_due: boolean;
  /** True if the sale, or the one by which it was replaced, has no invoice. */
  new_invoice_due: boolean;
};

/** Invoice that a credit or debit note can correct. */
export type CorrectableInvoice = Pick<DianDocument, 'dian_document_id' | 'full_number'>;

export interface ZipKeyStatusResult {
  document?: DianDocument;
  response?: {
    is_valid?: string;
    status_description?: string;
    status_message?: string;
  };
}

export const isAccepted = ({ status }: DianDocument) => status === 'ACCEPTED';
export const hasFailed = ({ status }: DianDocument) => status === 'REJECTED' || status === 'ERROR';

export const isUnsent = ({ needs_attention, is_needed, sent_at }: DianDocument) =>
  needs_attention && is_needed && !sent_at;

/**
 * True for a document that was sent and may have arrived, although no answer says anything about it. After an error it can
 * be sent again, if it is still needed.
 */
export const isUnanswered = (document: DianDocument) =>
  document.needs_attention &&
  document.sent_at !== null &&
  document.status !== 'NOT_FOUND' &&
  !isAccepted(document) &&
  (!hasFailed(document) || (document.status === 'ERROR' && !document.is_needed));

/** True for a document that was not accepted and is not needed any more. */
export const isObsolete = (document: DianDocument) =>
  !document.needs_attention && !document.is_needed && !isAccepted(document);

export const hasOpenError = (document: DianDocument) => hasFailed(document) && !isObsolete(document);

/** The sale to which the next invoice belongs: the invoiced one, or the one that replaced it. */
const saleToInvoiceOf = ({ sale }: DianDocument) => sale?.replaced_by ?? sale;

/** The invoice that a new one for this sale replaces. `name` is its receipt number or ID. */
export const findReplacedInvoice = (documents: DianDocument[], name: string) =>
  documents.find(document => {
    const sale = saleToInvoiceOf(document);
    const isNamed = [sale?.invoice_number, String(sale?.sale_id)].includes(name.trim().toUpperCase());
    const isReplaceable = document.new_invoice_due || (document.needs_attention && !isAccepted(document));
    return isNamed && isReplaceable && document.document_type === 'INVOICE';
  });

/** Name and identification number of a customer. The final consumer only has a name. */
export const describeClient = ({ name = '', identification_number: id }: DianDocument['client']) =>
  id && id !== sampleTestInvoicePayload.client.identification_number ? `${name} (${id})` : name;

/** Describes the customer that a payload names, by default the final consumer. Empty while it is no valid JSON. */
export function describeClientIn(payload: string): string {
  try {
    return describeClient({ ...sampleTestInvoicePayload.client, ...JSON.parse(payload).client });
  } catch {
    return '';
  }
}

/** What an invoice needs because of its sale and its notes; undefined if nothing. */
export function dueTextOf(document: DianDocument, t: Translate) {
  const { credit_note_due, new_invoice_due } = document;
  if (!credit_note_due && !new_invoice_due) return undefined;
  const { invoice_number = '' } = saleToInvoiceOf(document) ?? {};
  if (!credit_note_due) return t('invoicing.documents.due.newInvoice', { sale: invoice_number });
  return new_invoice_due
    ? t('invoicing.documents.due.both', { sale: invoice_number })
    : t('invoicing.documents.due.creditNote');
}

/** Excludes test invoices, which have the tax authority's test prefix even in production. */
export const isRealInvoice = ({ document_type, environment, full_number }: DianDocument) =>
  document_type === 'INVOICE' &&
  environment === 'PRODUCTION' &&
  !(full_number ?? '').toUpperCase().startsWith('SETP');

const ERROR_MEMBERS = [
  'error',
  'message',
  'status_message',
  'status_description',
  'validation_errors',
  'errors',
];

/** Collects the error texts of a response, which has several formats. */
function collectDianErrors(value: unknown): string[] {
  if (!value) return [];
  if (Array.isArray(value)) return value.flatMap(collectDianErrors);
  if (typeof value !== 'object') return [String(value)];
  const told = ERROR_MEMBERS.flatMap(name => collectDianErrors(Object(value)[name]));
  if (told.length > 0) return told;
  return Object.entries(value)
    .filter(([name, plain]) => name !== 'success' && plain !== null && typeof plain !== 'object')
    .map(([name, plain]) => `${name}: ${plain}`);
}

const MAX_ERRORS = 5;

/** Distinct error messages for the user. Earlier versions stored those of a failed document only in its response. */
export function visibleDocumentErrors(document: DianDocument): string[] {
  const { validation_errors, dian_response } = document;
  const errors = validation_errors || (hasFailed(document) && dian_response);
  const texts = collectDianErrors(errors).filter(text => text.trim());
  return [...new Set(texts)].slice(0, MAX_ERRORS);
}
