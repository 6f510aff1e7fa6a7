/*
 * Checks how `completeEnvironmentFile` creates or completes the `.env` in the current directory.
 * The tests hand it no path, so each one runs in a fresh temporary directory, in which the
 * function writes and `read` looks.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseEnv } from 'node:util';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { completeEnvironmentFile } from '../../server/config/environmentFile.ts';

const home = process.cwd();

beforeEach(() => process.chdir(mkdtempSync(join(tmpdir(), 'vantiro-settings-'))));

afterEach(() => {
  const directory = process.cwd();
  // The directory is left before it is removed, since some platforms refuse to delete the current
  // directory of a process.
  process.chdir(home);
  rmSync(directory, { recursive: true });
});

const read = () => readFileSync('.env', 'utf8');

test('the first start writes two secrets of its own and the settings, for the owner only', () => {
  completeEnvironmentFile({ DB_DIALECT: 'sqlite' });

  const { JWT_SECRET, CREDENTIALS_KEY, ...settings } = parseEnv(read());
  expect(settings).toEqual({ DB_DIALECT: 'sqlite' });
  expect([JWT_SECRET, CREDENTIALS_KEY]).toEqual(Array(2).fill(expect.stringMatching(/^[0-9a-f]{64}$/)));
  expect(JWT_SECRET).not.toBe(CREDENTIALS_KEY);
  if (process.platform !== 'win32') expect(statSync('.env').mode & 0o777).toBe(0o600);
});

test('existing values are kept, and later starts change nothing', () => {
  // The empty `CREDENTIALS_KEY=` line stays and a filled one is appended. The byte order mark
  // goes, and `DB_DIALECT` is not added to this existing file.
  const written = 'JWT_SECRET=mine\n# my shop\nDB_HOST=database\nCREDENTIALS_KEY=';
  writeFileSync('.env', `\uFEFF${written}`);

  completeEnvironmentFile({ DB_DIALECT: 'sqlite' });
  const completed = read();
  expect(completed).toMatch(new RegExp(`^${written}\nCREDENTIALS_KEY=[0-9a-f]{64}\n$`));

  completeEnvironmentFile({ DB_DIALECT: 'sqlite' });
  expect(read()).toBe(completed);
});
