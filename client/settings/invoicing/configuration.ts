import type { Dictionary } from '../../shell/texts/translator.ts';

export type NumberSetting = 'last_number' | 'numbering_from' | 'numbering_to' | 'smtp_port';

export type SwitchSetting =
  | 'smtp_enabled'
  | 'smtp_secure'
  | 'invoice_email_attach_pdf'
  | 'invoice_email_attach_xml'
  | 'invoice_email_attach_zip';

/** Whatever else has a label is a text. */
export type TextSetting = Exclude<
  keyof Dictionary['invoicing']['fields'],
  NumberSetting | SwitchSetting | 'has_certificate'
>;

/** A number that was cleared is an empty text. */
type Settings = Partial<
  Record<TextSetting, string | null> &
    Record<NumberSetting, number | '' | null> &
    Record<SwitchSetting, boolean | null>
>;

/** What a company prepares for its electronic invoices, as the server keeps it. */
export interface DianSetupConfiguration extends Settings {
  active?: boolean;
  has_certificate?: boolean;
  certificate_name?: string | null;
  certificate_expires_at?: string | null;
  has_smtp_password?: boolean;
  /** Why the billing service did not take the last change, though it is stored here. */
  last_error?: string | null;
  /** A stand-in on the server accepts the documents: nothing reaches the tax authority. */
  stand_in?: boolean;
}

export const invoicingSetupSteps = ['company', 'dian', 'numbering', 'tests', 'sent'] as const;
export type InvoicingStep = (typeof invoicingSetupSteps)[number];

/** What the tax authority asks for, in the order in which it is filled in. */
const requiredInvoicingFields = {
  company: ['identification_number', 'dv', 'email', 'address', 'municipality_code', 'department_code'],
  dian: ['software_id', 'software_pin', 'test_set_id'],
  numbering: [
    'technical_key',
    'numbering_prefix',
    'resolution_number',
    'resolution_date',
    'resolution_from',
    'resolution_to',
    'numbering_from',
    'numbering_to',
  ],
} as const satisfies Partial<Record<InvoicingStep, readonly (keyof DianSetupConfiguration)[]>>;

type RequiredField = (typeof requiredInvoicingFields)[keyof typeof requiredInvoicingFields][number];

export interface MissingInvoicingField {
  field: RequiredField | 'has_certificate';
  /** Where it can be filled in. */
  fixStep: InvoicingStep;
}

/** What still stands between the company and its first document. */
export function missingInvoicingFields(form: DianSetupConfiguration): MissingInvoicingField[] {
  const missing: MissingInvoicingField[] = Object.entries(requiredInvoicingFields).flatMap(([step, fields]) =>
    fields.filter(field => !isFilled(form[field])).map(field => ({ field, fixStep: step as InvoicingStep })),
  );
  if (!hasStoredCertificate(form)) missing.push({ field: 'has_certificate', fixStep: 'dian' });
  return missing;
}

const isFilled = (value: unknown) => String(value ?? '').trim() !== '';

export const hasStoredCertificate = (form: DianSetupConfiguration) => form.has_certificate === true;

export const nonEmptyFields = (form: DianSetupConfiguration) =>
  Object.fromEntries(Object.entries(form).filter(([, value]) => isFilled(value)));

/** The numbers that the tax authority gives everybody for tests, and the test issuer of this build where it has one. */
export const habilitationPreset: DianSetupConfiguration = {
  environment: 'HABILITATION',
  active: true,
  country_code: 'CO',
  numbering_prefix: 'SETP',
  numbering_from: 990_000_000,
  numbering_to: 995_000_000,
  last_number: 989_999_999,
  resolution_number: '18760000001',
  resolution_date: '2019-01-19',
  resolution_from: '2019-01-19',
  resolution_to: '2030-01-19',
  ...nonEmptyFields({
    identification_number: import.meta.env.DIAN_TEST_NIT,
    dv: import.meta.env.DIAN_TEST_DV,
    software_id: import.meta.env.DIAN_TEST_SOFTWARE_ID,
    test_set_id: import.meta.env.DIAN_TEST_SET_ID,
  }),
};

/** Whatever is done says by itself what has come of it. */
export const DIAN_WORDS = { done: 'DIAN', doneNote: (text: string) => text, failed: 'DIAN' };

/** What a resolution allows, where a company is, and the number that goes with a digit. */
export const INVOICING_GROUPS = [
  ['identification_number', 'dv'],
  ['department_code', 'municipality_code'],
  [
    'resolution_number',
    'resolution_date',
    'resolution_from',
    'resolution_to',
    'numbering_from',
    'numbering_to',
  ],
];

export const taxResponsibilities = ['O-13', 'O-15', 'O-23', 'O-47', 'R-99-PN'] as const;
