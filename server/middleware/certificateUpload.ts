import type { Multer } from 'multer';
import { HttpError } from '../lib/errors.ts';
import { withFiles } from './formReader.ts';

/** Gives a handler the certificate of a form as `request.file`. It is never written to the disk of the server. */
export const certificateUpload = withFiles({ most: 1, megabytes: 1, read: readCertificate });

function readCertificate(form: Multer) {
  const readForm = form.single('certificate');
  return (...[request, response, next]: Parameters<typeof readForm>) =>
    readForm(request, response, error => {
      const isTooLarge = (error as { code?: string } | undefined)?.code === 'LIMIT_FILE_SIZE';
      next(isTooLarge ? new HttpError(400, 'El certificado no puede pesar más de 1 MB.') : error);
    });
}
