import { resolve } from 'node:path';

/** Root folder of the repository. The working directory of tests is another one: see `directory.ts`. */
export const ROOT = resolve(import.meta.dirname, '../..');
