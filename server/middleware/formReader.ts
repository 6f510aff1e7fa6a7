import type { RequestHandler } from 'express';
import multer, { type Multer, memoryStorage, type Options } from 'multer';
import { LONGEST_TEXT } from '../lib/model/column.ts';
import { holdArrivals } from './arrivals.ts';

const MEGABYTE = 1024 * 1024;

/** No form has many texts, or long ones. They stay in memory, wherever the files go. */
const TEXTS = { fields: 20, fieldSize: LONGEST_TEXT };

/** Reads forms with files. */
export const formReader = ({ limits, ...options }: Options): Multer =>
  multer({ ...options, limits: { ...TEXTS, ...limits }, defParamCharset: 'utf8' });

interface FilesInMemory {
  most: number;
  megabytes: number;
  read(form: Multer): RequestHandler;
}

/**
 * Gives a handler the files of a form in memory, where they count until it is done with them: it may have to wait for
 * its turn, also when the sender is gone.
 */
export function withFiles({ most, megabytes, read }: FilesInMemory) {
  const limits = { files: most, fileSize: megabytes * MEGABYTE };
  const readForm = read(formReader({ storage: memoryStorage(), limits }));

  return (handler: RequestHandler): RequestHandler =>
    async (request, response, next) => {
      const letGo = holdArrivals(request, request.user.company_id);
      try {
        await new Promise<void>((resolve, reject) => {
          readForm(request, response, error => (error ? reject(error) : resolve()));
        });
        await handler(request, response, next);
      } finally {
        letGo();
      }
    };
}
