import type { DianDocument as Model } from '../../../server/model/invoicing/dianDocument.ts';
import type { Row } from '../../shell/records/apiTypes.ts';

/** Known states are "ACCEPTED", "REJECTED" and "ERROR". Any other state is displayed as it is. */
export type DianDocument = Row<typeof Model> & {
  customer_name: string;
  total_amount: number;
  /** The invoiced sale. */
  sale?: { invoice_number: string; status: string } | null;
  /** True until the document is accepted, its e-mail sent and its credit note made. Such documents are listed first. */
  needs_attention: boolean;
  /** True if the sale was changed or cancelled and no credit note has reversed the invoice yet. */
  credit_note_due: boolean;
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

export const isUnsent = ({ needs_attention, sent_at }: DianDocument) => needs_attention && !sent_at;

/** Name of the text about a due credit note, by what has happened to the sale. */
export const creditNoteTextOf = ({ sale }: DianDocument) =>
  `invoicing.documents.creditNoteDue.${sale?.status === 'CANCELLED' ? 'cancelled' : 'changed'}` as const;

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
    .filter(([, plain]) => plain !== null && typeof plain !== 'object')
    .map(([name, plain]) => `${name}: ${plain}`);
}

const MAX_ERRORS = 5;

/** Distinct error messages for the user. */
export function visibleDocumentErrors({ validation_errors, dian_response }: DianDocument): string[] {
  const texts = collectDianErrors(validation_errors || dian_response).filter(text => text.trim());
  return [...new Set(texts)].slice(0, MAX_ERRORS);
}
