import {
  fillInvoiceEmail,
  fillInvoiceEmailSubject,
  type InvoiceEmailValues,
} from '../../../shared/invoiceEmail.ts';
import { formatToday } from '../../shell/values/times.ts';
import type { DianSetupConfiguration } from './configuration.ts';

/** Sample values for the preview. */
const exampleOf = (form: DianSetupConfiguration): InvoiceEmailValues => ({
  company_name: form.smtp_from_name || 'Mi empresa',
  customer_name: 'Cliente',
  invoice_number: 'FE-000001',
  total_amount: '$ 0',
  // As long as a real identifier, to show that it does not wrap.
  uuid: '0123456789abcdef'.repeat(6),
  issue_date: formatToday(),
});

export const renderInvoiceEmailTemplate = (html: string, form: DianSetupConfiguration) =>
  fillInvoiceEmail(html, exampleOf(form), form.invoice_email_logo_url);

export const renderInvoiceEmailSubject = (subject: string, form: DianSetupConfiguration) =>
  fillInvoiceEmailSubject(subject, exampleOf(form));
