import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Working directory of the test process, where its server keeps all files. It is new, so that tests never use the
 * settings, database or uploads of an installation in the repository.
 */
export const directory = mkdtempSync(join(tmpdir(), 'server-'));
process.chdir(directory);

/** Database settings by the `TEST_DATABASE` of the Vitest project. */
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
