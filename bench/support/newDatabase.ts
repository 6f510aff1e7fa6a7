import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Must be the first import: makes the server's modules use a new SQLite file, which is deleted at exit. */
const directory = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
process.on('exit', () => rmSync(directory, { recursive: true, force: true }));

export const databaseFile = join(directory, 'shop.sqlite');

Object.assign(process.env, {
  RUN_MODE: 'production',
  DB_DIALECT: 'sqlite',
  DB_STORAGE: databaseFile,
  JWT_SECRET: 'secret',
  CREDENTIALS_KEY: 'key',
});
