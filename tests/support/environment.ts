import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, vi } from 'vitest';

/**
 * Runs before each test file: gives its server a directory of its own, with a new database of the kind that the project
 * tests. The settings, records, pictures and client of an installation around the tests are not theirs.
 */
const directory = mkdtempSync(join(tmpdir(), 'vantiro-test-'));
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

vi.mock('../../server/utils/constants.ts', async original => ({
  ...(await original<typeof import('../../server/utils/constants.ts')>()),
  SERVER_FOLDER: directory,
  // Hashing passwords would take a third of the time of all tests.
  BCRYPT: { SALT_ROUNDS: 4 },
}));

afterAll(() => {
  process.chdir(tmpdir());
  rmSync(directory, { recursive: true, force: true });
});
