import {
  fillInvoiceEmail,
  fillInvoiceEmailSubject,
  type InvoiceEmailValues,
} from '../../../shared/invoiceEmail.ts';
import { writeToday } from '../../shell/values/times.ts';
import type { DianSetupConfiguration } from './configuration.ts';

/** What stands in the places of a message that is only looked at. */
const exampleOf = (form: DianSetupConfiguration): InvoiceEmailValues => ({
  company_name: form.smtp_from_name || 'Mi empresa',
  customer_name: 'Cliente',
  invoice_number: 'FE-000001',
  total_amount: '$ 0',
  // As long as a real one, which has no place to break.
  uuid: '0123456789abcdef'.repeat(6),
  issue_date: writeToday(),
});

export const renderInvoiceEmailTemplate = (html: string, form: DianSetupConfiguration) =>
  fillInvoiceEmail(html, exampleOf(form), form.invoice_email_logo_url);

export const renderInvoiceEmailSubject = (subject: string, form: DianSetupConfiguration) =>
  fillInvoiceEmailSubject(subject, exampleOf(form));
