import type { RequestHandler } from 'express';
import multer, { memoryStorage } from 'multer';
import { HttpError } from '../lib/errors.ts';

const LARGEST_CERTIFICATE = 1024 * 1024;

const readForm = multer({
  storage: memoryStorage(),
  limits: { fileSize: LARGEST_CERTIFICATE },
  defParamCharset: 'utf8',
}).single('certificate');

/** The certificate of a form as `request.file`. It is never written to the disk of the server. */
export const certificateUpload: RequestHandler = (request, response, next) =>
  readForm(request, response, error => {
    const isTooLarge = (error as { code?: string } | undefined)?.code === 'LIMIT_FILE_SIZE';
    next(isTooLarge ? new HttpError(400, 'El certificado no puede pesar más de 1 MB.') : error);
  });
