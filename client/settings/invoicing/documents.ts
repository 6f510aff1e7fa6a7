import type { DianDocument as Model } from '../../../server/model/invoicing/dianDocument.ts';
import type { Row } from '../../shell/records/apiTypes.ts';
import type { Translate } from '../../shell/texts/translator.ts';

/** Known states are "ACCEPTED", "REJECTED" and "ERROR". Any other state is displayed as it is. */
export type DianDocument = Row<typeof Model> & {
  customer_name: string;
  total_amount: number;
  /** Total with its accepted credit and debit notes; missing without such notes. */
  corrected_amount?: number;
  /** The invoiced sale. */
  sale?: { invoice_number: string; status: string; replaced_by: { invoice_number: string } | null } | null;
  /** True until the document is accepted, its e-mail sent and its credit note made. Such documents are listed first. */
  needs_attention: boolean;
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

/** True for a document that still has to be sent, unlike the invoice of a cancelled sale that was sold again. */
export const isUnsent = ({ needs_attention, sent_at, new_invoice_due }: DianDocument) =>
  needs_attention && !sent_at && !new_invoice_due;

/** True for a document that was sent and may have arrived, although no answer says so. */
export const isUnanswered = (document: DianDocument) =>
  document.needs_attention && document.sent_at !== null && !isAccepted(document) && !hasFailed(document);

/** True for a note that was not accepted and is not needed any more: another replaced it, or its sale is as it was. */
export const isObsolete = (document: DianDocument) =>
  document.document_type !== 'INVOICE' && !document.needs_attention && !isAccepted(document);

/** What an invoice needs because of its sale and its notes; undefined if nothing. */
export function dueTextOf({ sale, credit_note_due, new_invoice_due }: DianDocument, t: Translate) {
  if (!credit_note_due && !new_invoice_due) return undefined;
  const { invoice_number = '' } = sale?.replaced_by ?? sale ?? {};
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
