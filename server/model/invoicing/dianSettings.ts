import { boolean, dateTime, integer, json, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { encrypted } from '../../utils/credentials.ts';

/** What a company prepares for its electronic invoices, beside the tax fields that stand in the company itself. */
export const DianSettings = defineModel('DianSettings', {
  table: 'dian_settings',
  key: 'dian_settings_id',
  columns: {
    company_id: integer().references('Company'),
    active: boolean().nullable(),
    postal_code: text(20).nullable(),
    country_code: text(2).nullable(),
    /** Counts while no municipality is chosen, whose code tells the department. */
    department_code: text(2).nullable(),
    /** Under each prefix, the last number that was used before this system gave numbers. */
    last_numbers: json<Record<string, number | null>>().nullable(),
    /** That of the only prefix, as earlier versions kept it. */
    last_number: integer().nullable(),

    certificate_name: text(255).nullable(),
    certificate_expires_at: dateTime().nullable(),
    /** A certificate was tried out with the stand-in of the billing service, which does not have it. */
    has_practice_certificate: boolean().default(false),

    smtp_enabled: boolean().nullable(),
    smtp_host: text(255).nullable(),
    smtp_port: integer().nullable(),
    smtp_secure: boolean().nullable(),
    smtp_user: text(255).nullable(),
    smtp_password: longText().nullable().storedAs(encrypted).hidden(),
    smtp_from_email: text(255).nullable(),
    smtp_from_name: text(255).nullable(),
    invoice_email_subject_template: text(255).nullable(),
    invoice_email_logo_url: longText().nullable(),
    invoice_email_html_template: longText().nullable(),
    invoice_email_attach_pdf: boolean().nullable(),
    invoice_email_attach_xml: boolean().nullable(),
    invoice_email_attach_zip: boolean().nullable(),
  },
  unique: [['company_id']],
});
