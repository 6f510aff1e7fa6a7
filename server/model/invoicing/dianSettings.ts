import { boolean, dateTime, integer, json, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { encrypted } from '../../utils/credentials.ts';

/** Settings of a company for electronic invoicing, in addition to the tax fields of `Company`. */
export const DianSettings = defineModel('DianSettings', {
  table: 'dian_settings',
  key: 'dian_settings_id',
  columns: {
    company_id: integer().references('Company'),
    active: boolean().nullable(),
    postal_code: text(20).nullable(),
    country_code: text(2).nullable(),
    /** Used only while no municipality is selected, because the code of a municipality contains the department. */
    department_code: text(2).nullable(),
    /** Last number used under each prefix before this system assigned numbers. */
    last_numbers: json<Record<string, number | null>>().nullable(),
    /** Same for the only prefix, as earlier versions stored it. */
    last_number: integer().nullable(),

    certificate_name: text(255).nullable(),
    certificate_expires_at: dateTime().nullable(),
    /** True if a certificate was uploaded in practice mode. The billing service does not have it. */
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
