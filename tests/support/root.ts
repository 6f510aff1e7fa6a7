import { resolve } from 'node:path';

/** Where the code lies. Each test file works in a directory of its own. */
export const ROOT = resolve(import.meta.dirname, '../..');
