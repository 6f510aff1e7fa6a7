import { HttpError } from '../../lib/errors.ts';
import { requireUsualSizes } from '../../lib/sizes.ts';
import { type JsonRecord, recordOf } from '../../utils/input.ts';

/** What a request says of a filled-in checklist. */
export interface SubmissionForm {
  checklist_template_id?: unknown;
  status?: 'draft' | 'submitted';
  respondent_name?: unknown;
  answers?: unknown;
  photos: Pick<Express.Multer.File, 'fieldname' | 'filename'>[];
}

/** What an answer keeps of its uploaded photo. */
export const photoPath = (fileName: string) => `/uploads/checklists/${fileName}`;

const PHOTO_FIELD = /^image_(.+)$/s;

/** The answers to store. Photos without other answers add to those that are stored already. */
export function readAnswers({ answers, photos }: SubmissionForm, stored: JsonRecord = {}): JsonRecord {
  const taken = photos.flatMap(({ fieldname, filename }) => {
    const field = PHOTO_FIELD.exec(fieldname)?.[1];
    return field ? [[field, photoPath(filename)]] : [];
  });
  const given = (answers ?? null) === null ? stored : readRecord(answers);
  return { ...given, ...Object.fromEntries(taken) };
}

/** A form with photos carries the answers as JSON. */
function readRecord(answers: unknown): JsonRecord {
  const sent = typeof answers === 'string' ? parse(answers) : answers;
  const record = recordOf(sent);
  if (record !== sent) throw new HttpError(400, 'Checklist answers cannot be read');
  requireUsualSizes(record);
  return record;
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}
