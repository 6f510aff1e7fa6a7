/** Types of electronic documents that the tax authority accepts. */
export const DOCUMENT_TYPES = [
  'INVOICE',
  'CREDIT_NOTE',
  'DEBIT_NOTE',
  'PAYROLL',
  'PAYROLL_ADJUSTMENT',
] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

/** True for credit and debit notes, which refer to the accepted invoice that they correct. */
export const isNote = (type: unknown) => type === 'CREDIT_NOTE' || type === 'DEBIT_NOTE';
