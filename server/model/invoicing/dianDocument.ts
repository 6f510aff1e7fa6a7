import { DOCUMENT_TYPES } from '../../../shared/documentTypes.ts';
import { boolean, dateTime, integer, json, largeJson, oneOf, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** An electronic document on its way to the tax authority. */
export const DianDocument = defineModel('DianDocument', {
  table: 'dian_documents',
  key: 'dian_document_id',
  columns: {
    company_id: integer().references('Company'),
    sale_id: integer().nullable().references('PosSale'),
    document_type: oneOf(...DOCUMENT_TYPES).default('INVOICE'),
    /** The accepted invoice that a credit or debit note corrects. */
    corrected_document_id: integer().nullable().references('DianDocument'),
    environment: oneOf('HABILITATION', 'PRODUCTION'),
    /** Made with the stand-in of the billing service: it has its own numbers and reaches nobody. */
    is_practice: boolean().default(false).hidden(),
    /** For people: DRAFT, READY, SENDING, or what the billing service says. */
    status: text(30).default('DRAFT'),
    /** It was handed to the billing service, which is not known to have refused it. */
    is_submitted: boolean().default(false).hidden(),
    /** It was handed over again before the first time had an answer: a refusal may then mean the second time alone. */
    is_repeated: boolean().default(false).hidden(),
    prefix: text(20).default('').hidden(),
    /** Nobody else can have the number while the document holds it; a clear refusal gives it back. */
    held_number: integer().nullable().hidden(),
    full_number: text(40).nullable(),
    /** By this key the billing service knows the document again when it is sent or asked for a second time. */
    submission_key: text(36).hidden(),
    /** There is room for a thousand lines with the longest names. */
    payload: json<Record<string, unknown>>(500_000).hidden(),
    uuid: text(255).nullable(),
    dian_track_id: text(255).nullable(),
    zip_file_name: text(255).nullable(),
    validation_errors: largeJson<unknown>().nullable(),
    dian_response: largeJson<unknown>().nullable(),
    /** What came with these answers: the PDF, XML and ZIP of the document, too heavy for any list. */
    files: largeJson<Record<string, string>>().nullable().hidden(),
    /** When it was first handed over, under the key that it has. */
    sent_at: dateTime().nullable(),
    /** What has become of the e-mail to the customer; none where the billing service or nobody sends it. */
    email_status: oneOf('WAITING', 'SENDING', 'SENT').nullable(),
    /** For people: why the e-mail did not go out, or what it lacks. */
    email_note: text(255).nullable(),
    email_started_at: dateTime().nullable().hidden(),
    created_by: integer().nullable().hidden(),
  },
  unique: [['company_id', 'is_practice', 'prefix', 'held_number']],
  indexes: [
    ['company_id', 'is_practice', 'dian_document_id'],
    ['company_id', 'sent_at'],
    ['sale_id'],
    ['corrected_document_id'],
    ['dian_track_id'],
  ],
});
