import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from '../config/settings.ts';
import { SERVER_FOLDER } from './constants.ts';

/** Uploads directory: in the data folder on phones, otherwise in the server folder. */
export const getUploadsDir = () => join(settings.phoneDataDir ?? SERVER_FOLDER, 'uploads');

/** Creates the uploads directory, or a folder in it, and returns its path. */
export function ensureUploadsDir(folder = ''): string {
  const path = join(getUploadsDir(), folder);
  mkdirSync(path, { recursive: true });
  return path;
}
