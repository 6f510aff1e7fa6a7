import type { RequestHandler } from 'express';
import multer, { type Multer, type MulterError, memoryStorage, type Options } from 'multer';
import { HttpError } from '../lib/errors.ts';
import { MAX_TEXT_BYTES } from '../lib/model/column.ts';
import { reserveBodyMemory } from './requestLimits.ts';

const MEGABYTE = 1024 * 1024;

/** Limits for text fields, which are always kept in memory. */
const MAX_TEXT_FIELDS = 20;
const TEXT_FIELD_LIMITS = {
  fields: MAX_TEXT_FIELDS,
  fieldSize: MAX_TEXT_BYTES,
  // Text fields and files together. Parsing the headers of thousands of parts would block the server.
  parts: 2 * MAX_TEXT_FIELDS,
  // A field named "a[4294967294]" would otherwise create an array of four billion entries.
  fieldArrayIndexLimit: MAX_TEXT_FIELDS,
};

/** Creates a parser for multipart forms, with limits for text fields. */
export const formReader = ({ limits, ...options }: Options): Multer =>
  multer({ ...options, limits: { ...TEXT_FIELD_LIMITS, ...limits }, defParamCharset: 'utf8' });

interface Files {
  field: string;
  most?: number;
  megabytes: number;
  /** Error message for a file that is too large. */
  refusal?: string;
}

/**
 * Wraps a handler that receives the files of a form as `request.files`. They are kept in memory, never on disk, and
 * counted until the handler ends, even if the client disconnects while the handler waits in a queue.
 */
export function withFiles({ field, most = 1, megabytes, refusal }: Files) {
  const limits = { files: most, fileSize: megabytes * MEGABYTE };
  const readForm = formReader({ storage: memoryStorage(), limits }).array(field, most);
  const errorFor = (error: MulterError) =>
    refusal && error.code === 'LIMIT_FILE_SIZE' ? new HttpError(400, refusal) : error;

  return (handler: RequestHandler): RequestHandler =>
    async (request, response, next) => {
      const release = reserveBodyMemory(request, request.user.company_id);
      try {
        await new Promise<void>((resolve, reject) => {
          readForm(request, response, error => (error ? reject(errorFor(error)) : resolve()));
        });
        await handler(request, response, next);
      } finally {
        release();
      }
    };
}
