import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Where the server of these tests keeps its files, with a new database of the kind that the project tests. The settings,
 * records, pictures and client of an installation around the tests are not theirs.
 */
export const directory = mkdtempSync(join(tmpdir(), 'server-'));
process.chdir(directory);

const DATABASES: Record<string, Record<string, string>> = {
  sqlite: { DB_DIALECT: 'sqlite', DB_STORAGE: join(directory, 'shop.sqlite') },
  phone: { DB_DIALECT: 'sqlite', LUMIDORA_MOBILE_DATA_DIR: directory },
  mysql: { DB_DIALECT: 'mysql', DB_NAME: `test_${crypto.randomUUID().replaceAll('-', '')}` },
};

Object.assign(process.env, {
  RUN_MODE: 'test',
  JWT_SECRET: 'a secret for tests',
  CREDENTIALS_KEY: 'a key for tests',
  LOG_LEVEL: 'error',
  ...DATABASES[process.env.TEST_DATABASE ?? 'sqlite'],
});
