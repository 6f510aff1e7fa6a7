import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { HttpError } from '../lib/errors.ts';
import { File } from '../model/file.ts';
import { getUploadsDir } from '../utils/pathUtils.ts';
import { CrudService } from './crudService.ts';

const files = new CrudService(File, { searchFields: [] });

interface NewFile {
  file_url: string;
  alt_text: string;
  uploaded_by: number;
  company_id: number;
}

/** Records an uploaded image. */
export async function createFile(file: NewFile) {
  await files.create(file);
  return requireFile(file.company_id, file.file_url);
}

/** The company's file of exactly this name, with who uploaded it. */
export async function requireFile(companyId: number, name: string) {
  const file = await File.findOne({
    where: { company_id: companyId, file_url: name },
    include: { uploader: { columns: ['user_id', 'username', 'full_name', 'email'] } },
  });
  if (!file) throw new HttpError(404, 'File not found');
  return file;
}

/** The image goes before its record, which alone leads to it when that fails. */
export async function deleteFile(companyId: number, name: string) {
  const file = await requireFile(companyId, name);
  await rm(join(getUploadsDir(), file.file_url), { force: true });
  await file.destroy();
  return file;
}
