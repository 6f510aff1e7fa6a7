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

/** Beside what was built of them. No browser is given a file whose name begins with a point. */
export const MARK = '.sources';

/** Tells apart what a client can be built of. Times do not: the files of an archive may be older than the last build. */
export function markOfSources(): string {
  const files = globSync(SOURCES, { exclude: ['public/client*', 'server/uploads'] });
  const digest = createHash('sha256');
  for (const file of files.sort()) digest.update(`${file}\0`).update(readFileSync(file));
  return digest.digest('hex');
}
