import type { DianDocument as Model } from '../../../server/model/invoicing/dianDocument.ts';
import type { Row } from '../../shell/records/served.ts';

/** Of its states "ACCEPTED", "REJECTED" and "ERROR" are known; any other word is shown as it comes. */
export type DianDocument = Row<typeof Model> & {
  customer_name: string;
  total_amount: number;
  /** The sale that it invoices. */
  sale?: { invoice_number: string } | null;
  /** Its sale was cancelled, and nothing has taken it back yet. */
  credit_note_due: boolean;
};

export interface ZipKeyStatusResult {
  document?: DianDocument;
  response?: {
    /** "true" or "false". */
    is_valid?: string;
    status_description?: string;
    status_message?: string;
  };
}

export const isAccepted = ({ status }: DianDocument) => status === 'ACCEPTED';
export const hasFailed = ({ status }: DianDocument) => status === 'REJECTED' || status === 'ERROR';

export const isAcceptedInvoice = (document: DianDocument) =>
  document.document_type === 'INVOICE' && isAccepted(document);

/** Tests carry the prefix of the tax authority, in production too. */
export const isRealInvoice = ({ document_type, environment, full_number }: DianDocument) =>
  document_type === 'INVOICE' &&
  environment === 'PRODUCTION' &&
  !(full_number ?? '').toUpperCase().startsWith('SETP');

const TELLING = ['error', 'message', 'status_message', 'status_description', 'validation_errors', 'errors'];

/** Whatever shape an answer has, the texts in it that say what is wrong. */
function collectDianErrors(value: unknown): string[] {
  if (!value) return [];
  if (Array.isArray(value)) return value.flatMap(collectDianErrors);
  if (typeof value !== 'object') return [String(value)];
  const told = TELLING.flatMap(name => collectDianErrors(Object(value)[name]));
  if (told.length > 0) return told;
  return Object.entries(value)
    .filter(([, plain]) => plain !== null && typeof plain !== 'object')
    .map(([name, plain]) => `${name}: ${plain}`);
}

const MOST_ERRORS = 5;

/** What the person in the shop can do something about. */
export function visibleDocumentErrors({ validation_errors, dian_response }: DianDocument): string[] {
  const texts = collectDianErrors(validation_errors || dian_response).filter(text => text.trim());
  return [...new Set(texts)].slice(0, MOST_ERRORS);
}
