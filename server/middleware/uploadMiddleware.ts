import { parse } from 'node:path';
import type { ErrorRequestHandler, RequestHandler } from 'express';
import { diskStorage, MulterError } from 'multer';
import { HttpError } from '../lib/errors.ts';
import { removeImages } from '../services/fileService.ts';
import { firstBytes } from '../utils/names.ts';
import { ensureUploadsDir } from '../utils/pathUtils.ts';
import { endSilence } from './arrivals.ts';
import { formReader } from './formReader.ts';

const LARGEST_IMAGE = 5 * 1024 * 1024;
const LONGEST_BASE_NAME = 200;

const OTHER_FILE = 'Invalid file type. Only JPG, PNG, GIF, WEBP, and SVG images are allowed.';

/** The accepted types, each with the ending that its files get, whatever the sent name ends in. */
const EXTENSIONS = new Map([
  ['image/jpeg', '.jpg'],
  ['image/jpg', '.jpg'],
  ['image/png', '.png'],
  ['image/gif', '.gif'],
  ['image/webp', '.webp'],
  ['image/svg+xml', '.svg'],
]);

/** The company's logo, as `request.file`. */
export const uploadMiddleware = imageUpload({ field: 'logo' });

/** The photos of a checklist, as `request.files`: each stands in a field of its own. */
export const checklistUpload = imageUpload({
  most: 20,
  folder: 'checklists',
  prefix: 'checklist-',
  refusal: 'Invalid file type. Only image uploads are allowed.',
});

interface Images {
  /** Holds the one image. Without a field, images are taken from all of them. */
  field?: string;
  most?: number;
  folder?: string;
  /** What the names of the stored images begin with. */
  prefix?: string;
  /** What is said of other files. */
  refusal?: string;
}

/** Takes images out of a form and stores them in a folder of the uploads directory. */
export function imageUpload(images: Images): RequestHandler {
  const { field, most, folder, prefix = '', refusal = OTHER_FILE } = images;
  const form = formReader({
    storage: diskStorage({
      destination: ensureUploadsDir(folder),
      filename: (_request, file, done) => done(null, prefix + storedName(file)),
    }),
    limits: { fileSize: LARGEST_IMAGE, files: most },
    fileFilter: (_request, { mimetype }, done) => {
      if (EXTENSIONS.has(mimetype)) done(null, true);
      else done(new Error(refusal));
    },
  });
  const readForm = field ? form.single(field) : form.any();

  return (request, response, next) => {
    endSilence(request);
    readForm(request, response, error => {
      // A full disk, for instance, is not the sender's fault.
      const isOurs = !error || 'syscall' in error;
      next(isOurs ? error : new HttpError(400, refusalText(error)));
    });
  };
}

/** Stands behind the handlers that follow an upload: a request that failed leaves no image. */
export const discardUpload: ErrorRequestHandler = async (error, request, _response, next) => {
  await removeImages(request);
  next(error);
};

/** The sent name, told apart by the time and a random number. */
function storedName({ originalname, mimetype }: Express.Multer.File) {
  const random = Math.round(Math.random() * 1e9);
  return `${baseName(originalname)}-${Date.now()}-${random}${EXTENSIONS.get(mimetype)}`;
}

/** Without what means something else in an address or to a file system, and short enough for one. */
function baseName(sent: string) {
  const name = parse(sent).name.replace(/["#%*:<>?|\p{Cc}]/gu, '_');
  return firstBytes(name.trim(), LONGEST_BASE_NAME);
}

function refusalText(error: Error) {
  if (!(error instanceof MulterError)) return error.message;
  if (error.code === 'LIMIT_FILE_SIZE') return 'File too large. Maximum size is 5MB.';
  return `Upload error: ${error.message}`;
}
