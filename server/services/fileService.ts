import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { File } from '../model/file.ts';
import { getUploadsDir } from '../utils/pathUtils.ts';
import { requireFound } from './companyRecords.ts';
import { rethrowAsHttpError } from './rethrowAsHttpError.ts';

interface NewFile {
  file_url: string;
  alt_text: string;
  uploaded_by: number;
  company_id: number;
}

/** Creates the record of an uploaded image. */
export async function createFile(file: NewFile) {
  await File.create(file).catch(rethrowAsHttpError);
  return requireFile(file.company_id, file.file_url);
}

/** The company's file with exactly this name, and the user who uploaded it. */
export async function requireFile(companyId: number, name: string) {
  return requireFound(await findFile(companyId, name), 'File not found');
}

const findFile = (companyId: number, name: string) =>
  File.findOne({
    where: { company_id: companyId, file_url: name },
    include: { uploader: { columns: ['user_id', 'username', 'full_name', 'email'] } },
  });

/** Deletes the image last, so that the record, the only reference to it, stays if this fails. */
export async function deleteFile(companyId: number, name: string) {
  const file = await requireFile(companyId, name);
  await file.destroy();
  await rm(join(getUploadsDir(), file.file_url), { force: true });
  return file;
}

/** Deletes an image that the company no longer uses. Other addresses than those of its own uploads are ignored. */
export async function deleteUnusedImage(companyId: number, address: string | null) {
  const [, name] = /^\/uploads\/([^/]+)$/.exec(address ?? '') ?? [];
  if (name && (await findFile(companyId, name))) await db.transaction(() => deleteFile(companyId, name));
}

/** Deletes an unused image file. Errors are only logged. */
export const removeUploadedFile = (...path: string[]) =>
  rm(join(getUploadsDir(), ...path), { force: true }).catch(console.error);

/** Deletes the images uploaded with a request, when no record refers to them. */
export async function removeRequestUploads({ file, files }: Request): Promise<void> {
  const images = [file, ...(Array.isArray(files) ? files : [])];
  for (const image of images) if (image?.path) await rm(image.path, { force: true }).catch(console.error);
}
