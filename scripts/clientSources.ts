import { createHash } from 'node:crypto';
import { globSync, readFileSync } from 'node:fs';

const SOURCES = [
  'client/**/*.*',
  'shared/**/*.ts',
  'server/**/*.ts',
  'public/**/*.*',
  'vite.config.ts',
  'package-lock.json',
];

/** File in the built client that contains the hash of its sources. The server does not serve dotfiles. */
export const SOURCES_HASH_FILE = '.sources';

/**
 * Hash of all files that the client is built from. Modification times are no alternative: files from an archive may be
 * older than the last build.
 */
export function hashClientSources(): string {
  const files = globSync(SOURCES, { exclude: ['public/client*', 'server/uploads'] });
  const digest = createHash('sha256');
  for (const file of files.sort()) digest.update(`${file}\0`).update(readFileSync(file));
  return digest.digest('hex');
}
