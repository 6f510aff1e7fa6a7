import { HttpError } from '../../lib/errors.ts';
import { requireWithinLimits } from '../../lib/inputLimits.ts';
import { asJsonRecord, type JsonRecord } from '../../utils/input.ts';

/** Request body of a checklist submission. */
export interface SubmissionForm {
  checklist_template_id?: unknown;
  status?: 'draft' | 'submitted';
  respondent_name?: unknown;
  answers?: unknown;
  photos: Pick<Express.Multer.File, 'fieldname' | 'filename'>[];
}

/** Path that an answer stores for its uploaded photo. */
export const photoPath = (fileName: string) => `/uploads/checklists/${fileName}`;

const PHOTO_FIELD = /^image_(.+)$/s;

/** Answers to store. If the request contains only photos, they are added to the stored answers. */
export function readAnswers({ answers, photos }: SubmissionForm, stored: JsonRecord = {}): JsonRecord {
  const taken = photos.flatMap(({ fieldname, filename }) => {
    const field = PHOTO_FIELD.exec(fieldname)?.[1];
    return field ? [[field, photoPath(filename)]] : [];
  });
  const given = (answers ?? null) === null ? stored : readRecord(answers);
  return { ...given, ...Object.fromEntries(taken) };
}

/** Multipart requests, which contain photos, send the answers as JSON text. */
function readRecord(answers: unknown): JsonRecord {
  const sent = typeof answers === 'string' ? parse(answers) : answers;
  const record = asJsonRecord(sent);
  if (record !== sent) throw new HttpError(400, 'Checklist answers cannot be read');
  requireWithinLimits(record);
  return record;
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}
