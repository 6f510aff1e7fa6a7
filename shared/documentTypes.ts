/** The electronic documents that the tax authority takes. */
export const DOCUMENT_TYPES = [
  'INVOICE',
  'CREDIT_NOTE',
  'DEBIT_NOTE',
  'PAYROLL',
  'PAYROLL_ADJUSTMENT',
] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

/** Credit and debit notes name the accepted invoice that they correct. */
export const isNote = (type: DocumentType) => type === 'CREDIT_NOTE' || type === 'DEBIT_NOTE';
