import { parse } from 'node:path';
import type { ErrorRequestHandler, RequestHandler } from 'express';
import { diskStorage, MulterError } from 'multer';
import { HttpError } from '../lib/errors.ts';
import { removeRequestUploads } from '../services/fileService.ts';
import { ensureUploadsDir } from '../utils/pathUtils.ts';
import { firstBytes } from '../utils/text.ts';
import { formReader } from './formReader.ts';
import { shortenBodyTimeout } from './requestLimits.ts';

const MAX_IMAGE_BYTES = 5 * 1024 * 1024;
const MAX_BASE_NAME_BYTES = 200;

const INVALID_TYPE_MESSAGE = 'Invalid file type. Only JPG, PNG, GIF, WEBP, and SVG images are allowed.';

/** Accepted MIME types and the extension of the stored file, which replaces the one that the client sent. */
const EXTENSIONS = new Map([
  ['image/jpeg', '.jpg'],
  ['image/jpg', '.jpg'],
  ['image/png', '.png'],
  ['image/gif', '.gif'],
  ['image/webp', '.webp'],
  ['image/svg+xml', '.svg'],
]);

/** Upload of a company logo, as `request.file`. */
export const uploadMiddleware = imageUpload({ field: 'logo' });

/** Upload of checklist photos, as `request.files`, each in its own field. */
export const checklistUpload = imageUpload({
  most: 20,
  folder: 'checklists',
  prefix: 'checklist-',
  refusal: 'Invalid file type. Only image uploads are allowed.',
});

interface Images {
  /** Form field of a single image. Without it, images of all fields are accepted. */
  field?: string;
  most?: number;
  folder?: string;
  /** Prefix of the stored file names. */
  prefix?: string;
  /** Error message for files of other types. */
  refusal?: string;
}

/** Stores the images of a multipart form in a folder of the uploads directory. */
export function imageUpload(images: Images): RequestHandler {
  const { field, most, folder, prefix = '', refusal = INVALID_TYPE_MESSAGE } = images;
  const form = formReader({
    storage: diskStorage({
      destination: ensureUploadsDir(folder),
      filename: (_request, file, done) => done(null, prefix + uniqueName(file)),
    }),
    limits: { fileSize: MAX_IMAGE_BYTES, files: most },
    fileFilter: (_request, { mimetype }, done) => {
      if (EXTENSIONS.has(mimetype)) done(null, true);
      else done(new Error(refusal));
    },
  });
  const readForm = field ? form.single(field) : form.any();

  return (request, response, next) => {
    shortenBodyTimeout(request);
    readForm(request, response, error => {
      // Errors of the file system, such as a full disk, are not errors of the client.
      const isServerError = !error || 'syscall' in error;
      next(isServerError ? error : new HttpError(400, errorMessageOf(error)));
    });
  };
}

/** Error middleware that deletes the uploaded images of a failed request. Place it after the handlers. */
export const discardUpload: ErrorRequestHandler = async (error, request, _response, next) => {
  await removeRequestUploads(request);
  next(error);
};

/** Makes the sent name unique by adding the time and a random number. */
function uniqueName({ originalname, mimetype }: Express.Multer.File) {
  const random = Math.round(Math.random() * 1e9);
  return `${safeBaseName(originalname)}-${Date.now()}-${random}${EXTENSIONS.get(mimetype)}`;
}

/** Replaces characters with a special meaning in URLs or file systems, and limits the length. */
function safeBaseName(sent: string) {
  const name = parse(sent).name.replace(/["#%*:<>?|\p{Cc}]/gu, '_');
  return firstBytes(name.trim(), MAX_BASE_NAME_BYTES);
}

function errorMessageOf(error: Error) {
  if (!(error instanceof MulterError)) return error.message;
  if (error.code === 'LIMIT_FILE_SIZE') return 'File too large. Maximum size is 5MB.';
  return `Upload error: ${error.message}`;
}
