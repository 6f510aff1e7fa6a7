import type { RequestHandler } from 'express';
import multer, { type Multer, type MulterError, memoryStorage, type Options } from 'multer';
import { HttpError } from '../lib/errors.ts';
import { LONGEST_TEXT } from '../lib/model/column.ts';
import { holdArrivals } from './arrivals.ts';

const MEGABYTE = 1024 * 1024;

/** No form has many texts, or long ones. They stay in memory, wherever the files go. */
const MOST_TEXTS = 20;
const TEXTS = {
  fields: MOST_TEXTS,
  fieldSize: LONGEST_TEXT,
  // The name "a[4294967294]" alone makes a list of four thousand millions.
  fieldArrayIndexLimit: MOST_TEXTS,
};

/** Reads forms with files. */
export const formReader = ({ limits, ...options }: Options): Multer =>
  multer({ ...options, limits: { ...TEXTS, ...limits }, defParamCharset: 'utf8' });

interface Files {
  field: string;
  most?: number;
  megabytes: number;
  /** What is said of a larger file. */
  refusal?: string;
}

/**
 * Gives a handler the files of a form as `request.files`. They are never written to the disk, and count in memory until
 * the handler is done with them: it may have to wait for its turn, also when the sender is gone.
 */
export function withFiles({ field, most = 1, megabytes, refusal }: Files) {
  const limits = { files: most, fileSize: megabytes * MEGABYTE };
  const readForm = formReader({ storage: memoryStorage(), limits }).array(field, most);
  const meaningOf = (error: MulterError) =>
    refusal && error.code === 'LIMIT_FILE_SIZE' ? new HttpError(400, refusal) : error;

  return (handler: RequestHandler): RequestHandler =>
    async (request, response, next) => {
      const letGo = holdArrivals(request, request.user.company_id);
      try {
        await new Promise<void>((resolve, reject) => {
          readForm(request, response, error => (error ? reject(meaningOf(error)) : resolve()));
        });
        await handler(request, response, next);
      } finally {
        letGo();
      }
    };
}
