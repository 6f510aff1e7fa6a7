import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { File } from '../model/file.ts';
import { getUploadsDir } from '../utils/pathUtils.ts';
import { requireFound } from './ownRecords.ts';
import { refuse } from './refuse.ts';

interface NewFile {
  file_url: string;
  alt_text: string;
  uploaded_by: number;
  company_id: number;
}

/** Records an uploaded image. */
export async function createFile(file: NewFile) {
  await File.create(file).catch(refuse);
  return requireFile(file.company_id, file.file_url);
}

/** The company's file of exactly this name, with who uploaded it. */
export async function requireFile(companyId: number, name: string) {
  return requireFound(await findFile(companyId, name), 'File not found');
}

const findFile = (companyId: number, name: string) =>
  File.findOne({
    where: { company_id: companyId, file_url: name },
    include: { uploader: { columns: ['user_id', 'username', 'full_name', 'email'] } },
  });

/** The image goes last, and the record stays where that fails: it alone leads to the image. */
export async function deleteFile(companyId: number, name: string) {
  const file = await requireFile(companyId, name);
  await file.destroy();
  await rm(join(getUploadsDir(), file.file_url), { force: true });
  return file;
}

/** Call this when the company shows the image at the address no longer. Many images are not ours. */
export async function discardImage(companyId: number, address: string | null) {
  const [, name] = /^\/uploads\/([^/]+)$/.exec(address ?? '') ?? [];
  if (name && (await findFile(companyId, name))) await db.transaction(() => deleteFile(companyId, name));
}

/** Removes an image that nothing shows any more. One that stays is told in the log. */
export const removeUpload = (...path: string[]) =>
  rm(join(getUploadsDir(), ...path), { force: true }).catch(console.error);

/** Removes the images that came with a request, because nothing that it has stored shows them. */
export async function removeImages({ file, files }: Request): Promise<void> {
  const images = [file, ...(Array.isArray(files) ? files : [])];
  for (const image of images) if (image?.path) await rm(image.path, { force: true }).catch(console.error);
}
