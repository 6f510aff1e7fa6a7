import type { RequestHandler } from 'express';
import multer, { memoryStorage } from 'multer';

interface DocumentField {
  field: string;
  most?: number;
  megabytes: number;
}

/** Takes documents out of a form as `request.files`. They stay in memory, and are gone with the request. */
export function documentUpload({ field, most = 1, megabytes }: DocumentField): RequestHandler {
  const limits = { files: most, fileSize: megabytes * 1024 * 1024 };
  return multer({ storage: memoryStorage(), limits, defParamCharset: 'utf8' }).array(field, most);
}
