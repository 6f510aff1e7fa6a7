import { escapeHtml } from './html.ts';

// Template of the email that delivers an invoice, for sending it and for the preview in the settings.

/** Always in Spanish, the language of the customers, whatever the language of the client. */
export const DEFAULT_SUBJECT = 'Factura electronica {{invoice_number}}';

const CELL = 'padding: 8px; border: 1px solid #e5e7eb;';

export const defaultInvoiceEmailTemplate = `<div style="font-family: Arial, sans-serif; color: #111827; max-width: 680px; margin: 0 auto;">
  {{logo}}
  <h2 style="margin: 0 0 12px;">Factura electronica {{invoice_number}}</h2>
  <p>Hola {{customer_name}},</p>
  <p>Adjuntamos la factura electronica autorizada por DIAN.</p>
  <table style="width: 100%; border-collapse: collapse; margin: 20px 0;">
    <tr><td style="${CELL}">Total</td><td style="${CELL} text-align: right;">{{total_amount}}</td></tr>
    <tr><td style="${CELL}">CUFE / UUID</td><td style="${CELL} word-break: break-all;">{{uuid}}</td></tr>
  </table>
  <p>Gracias,<br>{{company_name}}</p>
</div>`;

/** Template variables, replaced in this order: the other values can contain the placeholder of the logo. */
const VARIABLES = [
  'company_name',
  'customer_name',
  'invoice_number',
  'total_amount',
  'uuid',
  'issue_date',
  'logo',
] as const;

/** Values of the template variables, without the logo. */
export type InvoiceEmailValues = Record<Exclude<(typeof VARIABLES)[number], 'logo'>, string>;

const placeholderOf = (name: string) => `{{${name}}}`;

export const EMAIL_VARIABLES = VARIABLES.map(placeholderOf);

const fill = (text: string, values: InvoiceEmailValues & { logo: string }) =>
  VARIABLES.reduce((filled, name) => filled.replaceAll(placeholderOf(name), () => values[name]), text);

/** Fills the HTML template. Escapes the values, so that a name cannot contain markup. */
export function fillInvoiceEmail(html: string, values: InvoiceEmailValues, logo: string | null | undefined) {
  const texts = Object.entries(values).map(([name, text]) => [name, escapeHtml(text)]);
  return fill(html, { ...(Object.fromEntries(texts) as InvoiceEmailValues), logo: logoBlock(logo) });
}

function logoBlock(address: string | null | undefined): string {
  const source = escapeHtml(address?.trim() ?? '');
  if (!source) return '';
  return `<div style="margin-bottom: 20px;"><img src="${source}" alt="Logo" style="max-height: 72px; max-width: 220px;"></div>`;
}

/** Fills the subject as a single line of plain text. */
export const fillInvoiceEmailSubject = (subject: string, values: InvoiceEmailValues) =>
  fill(subject, { ...values, logo: '' })
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim();
