import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { settings } from '../config/settings.ts';

/** Beside the data on a phone, beside the server's code elsewhere, whatever the working directory. */
export function getUploadsDir(): string {
  return settings.phoneDataDir
    ? join(settings.phoneDataDir, 'uploads')
    : resolve(import.meta.dirname, '..', 'uploads');
}

/** The uploads directory, or a folder in it, which exists from now on. */
export function ensureUploadsDir(folder = ''): string {
  const path = join(getUploadsDir(), folder);
  mkdirSync(path, { recursive: true });
  return path;
}
