import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { parseEnv } from 'node:util';
import { chmodOwnerOnly } from '../lib/chmodOwnerOnly.ts';

const FILE = '.env';

/** Loads `.env` from the working directory, if it exists. Variables that are already set take precedence. */
export function loadEnvironmentFile() {
  if (!existsSync(FILE)) return;
  chmodOwnerOnly(FILE);
  for (const [name, value] of Object.entries(parseEnv(readText()))) process.env[name] ||= value;
}

/** Adds missing secrets to `.env`. Creates the file with the given settings if it does not exist. */
export function completeEnvironmentFile(firstSettings: Record<string, string> = {}) {
  const isNew = !existsSync(FILE);
  const text = isNew ? '' : readText();
  const present = parseEnv(text);
  const secrets = { JWT_SECRET: createSecret(), CREDENTIALS_KEY: createSecret() };
  const missing = Object.entries(isNew ? { ...secrets, ...firstSettings } : secrets)
    .filter(([name]) => !present[name])
    .map(([name, value]) => `${name}=${value}\n`);
  if (missing.length === 0) return;

  const kept = text && !text.endsWith('\n') ? `${text}\n` : text;
  withPathInError('written', () => {
    // Another start may write its own at the same time.
    const newFile = `${FILE}.${process.pid}`;
    writeFileSync(newFile, kept + missing.join(''), { mode: 0o600, flush: true });
    renameSync(newFile, FILE);
  });
}

/** Removes the byte order mark of some Windows editors, which would become part of the first variable name. */
const readText = () => withPathInError('read', () => readFileSync(FILE, 'utf8')).replace(/^\uFEFF/, '');

/** Adds the path of the file to errors, so that the administrator can correct it. */
function withPathInError<Result>(action: string, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    const { message } = error as Error;
    throw new Error(`The settings in ${resolve(FILE)} cannot be ${action}: ${message}`, { cause: error });
  }
}

function createSecret() {
  return randomBytes(32).toString('hex');
}
