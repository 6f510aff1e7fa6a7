import { DOCUMENT_TYPES } from '../../../shared/documentTypes.ts';
import { boolean, dateTime, integer, json, largeJson, oneOf, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** Electronic document for the tax authority (DIAN). */
export const DianDocument = defineModel('DianDocument', {
  table: 'dian_documents',
  key: 'dian_document_id',
  columns: {
    company_id: integer().references('Company'),
    sale_id: integer().nullable().references('PosSale'),
    document_type: oneOf(...DOCUMENT_TYPES).default('INVOICE'),
    /** The accepted invoice that a credit or debit note corrects. */
    corrected_document_id: integer().nullable().references('DianDocument'),
    /**
     * What an invoice needs, as its sale and its notes were last compared with it (`invoiceMismatch.ts`): a credit note,
     * a new invoice, or both. NOTHING for a note that was not accepted and is not needed any more. UNASKED for a note that
     * the user made although the invoice needed none, for example for a discount or a wrong tax number. Null for all
     * other documents, which need what their status says.
     */
    due: oneOf('CREDIT_NOTE', 'NEW_INVOICE', 'BOTH', 'NOTHING', 'UNASKED').nullable().hidden(),
    environment: oneOf('HABILITATION', 'PRODUCTION'),
    /** Created in practice mode, which simulates the billing service: has its own number range and is never sent. */
    is_practice: boolean().default(false).hidden(),
    /** Displayed status: DRAFT, READY, SENDING, or a status of the billing service. */
    status: text(30).default('DRAFT'),
    /** Sent to the billing service, which is not known to have refused it. */
    is_submitted: boolean().default(false).hidden(),
    /** Sent again before the first attempt was answered: a refusal may then concern the second attempt alone. */
    is_repeated: boolean().default(false).hidden(),
    prefix: text(20).default('').hidden(),
    /** Reserved invoice number, which no other document can use. A definite refusal releases it. */
    held_number: integer().nullable().hidden(),
    full_number: text(40).nullable(),
    /** Idempotency key, by which the billing service recognizes a document that is sent or queried again. */
    submission_key: text(36).hidden(),
    /** Large enough for a thousand lines with the longest names. */
    payload: json<Record<string, unknown>>(500_000).hidden(),
    uuid: text(255).nullable(),
    dian_track_id: text(255).nullable(),
    zip_file_name: text(255).nullable(),
    validation_errors: largeJson<unknown>().nullable(),
    dian_response: largeJson<unknown>().nullable(),
    /** Files of these responses: PDF, XML and ZIP of the document. Too large for lists. */
    files: largeJson<Record<string, string>>().nullable().hidden(),
    /** Time of the first submission with the current `submission_key`. */
    sent_at: dateTime().nullable(),
    /** State of the e-mail to the customer. Null if the billing service sends it, or if none is sent. */
    email_status: oneOf('WAITING', 'SENDING', 'SENT').nullable(),
    /** Displayed reason why the e-mail was not sent, or what it lacks. */
    email_note: text(255).nullable(),
    email_started_at: dateTime().nullable().hidden(),
    created_by: integer().nullable().hidden(),
  },
  unique: [['company_id', 'is_practice', 'prefix', 'held_number']],
  indexes: [
    ['company_id', 'is_practice', 'dian_document_id'],
    {
      // Contains all columns that sort and filter the lists, because the rows hold whole invoices: reading those of years
      // takes seconds.
      name: 'ix_dian_documents_due',
      columns: [
        'company_id',
        'is_practice',
        'environment',
        'status',
        'due',
        'email_status',
        'is_submitted',
        'document_type',
        'sale_id',
        'full_number',
      ],
    },
    ['company_id', 'sent_at'],
    ['sale_id'],
    ['corrected_document_id'],
    ['dian_track_id'],
  ],
});
