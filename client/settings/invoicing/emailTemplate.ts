import type { DianSetupConfiguration } from './configuration.ts';

/** In the language of the customers, whatever the shop reads. */
export const DEFAULT_SUBJECT = 'Factura electronica {{invoice_number}}';

const CELL = 'padding: 8px; border: 1px solid #e5e7eb;';

export const defaultInvoiceEmailTemplate = `<div style="font-family: Arial, sans-serif; color: #111827; max-width: 680px; margin: 0 auto;">
  {{logo}}
  <h2 style="margin: 0 0 12px;">Factura electronica {{invoice_number}}</h2>
  <p>Hola {{customer_name}},</p>
  <p>Adjuntamos la factura electronica autorizada por DIAN.</p>
  <table style="width: 100%; border-collapse: collapse; margin: 20px 0;">
    <tr><td style="${CELL}">Total</td><td style="${CELL} text-align: right;">{{total_amount}}</td></tr>
    <tr><td style="${CELL}">CUFE / UUID</td><td style="${CELL}">{{uuid}}</td></tr>
  </table>
  <p>Gracias,<br>{{company_name}}</p>
</div>`;

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, sign => SIGNS[sign] ?? sign);

/** What stands in the places of a message that is only looked at. */
const exampleOf = (form: DianSetupConfiguration) => ({
  company_name: form.smtp_from_name || 'Mi empresa',
  customer_name: 'Cliente',
  invoice_number: 'FE-000001',
  total_amount: '$ 0',
  uuid: 'CUFE-DE-EJEMPLO',
  issue_date: new Date().toLocaleDateString(),
});

export const EMAIL_VARIABLES = [...Object.keys(exampleOf({})), 'logo'].map(name => `{{${name}}}`);

/** In this order, so that a name may hold the place of the logo. */
const fill = (text: string, values: Record<string, string>) =>
  Object.entries(values).reduce(
    (filled, [name, value]) => filled.replaceAll(`{{${name}}}`, () => value),
    text,
  );

/** A name with a tag in it stays a name. */
export function renderInvoiceEmailTemplate(html: string, form: DianSetupConfiguration): string {
  const texts = Object.entries(exampleOf(form)).map(([name, text]) => [name, escapeHtml(text)]);
  return fill(html, { ...Object.fromEntries(texts), logo: logoBlock(form.invoice_email_logo_url) });
}

function logoBlock(address: string | null | undefined): string {
  const source = escapeHtml(address?.trim() ?? '');
  if (!source) return '';
  return `<div style="margin-bottom: 20px;"><img src="${source}" alt="Logo" style="max-height: 72px; max-width: 220px;"></div>`;
}

/** A subject is one line of plain text. */
export const renderInvoiceEmailSubject = (subject: string, form: DianSetupConfiguration) =>
  fill(subject, { ...exampleOf(form), logo: '' })
    .replace(/\s+/g, ' ')
    .trim();
