import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from '../config/settings.ts';
import { SERVER_FOLDER } from './constants.ts';

/** Beside the data on a phone, beside the server's code elsewhere. */
export const getUploadsDir = () => join(settings.phoneDataDir ?? SERVER_FOLDER, 'uploads');

/** The uploads directory, or a folder in it, which exists from now on. */
export function ensureUploadsDir(folder = ''): string {
  const path = join(getUploadsDir(), folder);
  mkdirSync(path, { recursive: true });
  return path;
}
