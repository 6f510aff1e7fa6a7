import { boundedText, integer, labeledKey } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { VALIDATION } from '../utils/constants.ts';

const trim = (text: string) => text.trim();

/** Uploaded image. `file_url` is the file name in the uploads directory. */
export const File = defineModel('File', {
  table: 'files',
  key: 'id',
  columns: {
    file_url: boundedText(
      VALIDATION.FILE_URL_MIN_LENGTH,
      VALIDATION.FILE_URL_MAX_LENGTH,
      'File URL must be between 1 and 500 characters',
    )
      .notEmpty('File URL cannot be empty')
      .beforeSave(trim),
    alt_text: boundedText(0, VALIDATION.FILE_ALT_TEXT_MAX_LENGTH, 'Alt text must be 255 characters or less')
      .nullable()
      .beforeSave(trim),
    uploaded_by: labeledKey('Uploaded by').nullable().references('User', 'keep').as('uploader'),
    /** Company of the uploader at the time of the upload. */
    company_id: integer().nullable().references('Company'),
  },
  stamps: 'created',
  indexes: [['company_id'], ['uploaded_by'], ['created_at'], ['file_url']],
});
