import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { parseEnv } from 'node:util';
import { keepPrivate } from '../lib/keepPrivate.ts';

const FILE = '.env';

/** Reads the environment file of the working directory, if any. What the environment already says wins. */
export function loadEnvironmentFile() {
  if (!existsSync(FILE)) return;
  keepPrivate(FILE);
  for (const [name, value] of Object.entries(parseEnv(readText()))) process.env[name] ||= value;
}

/** Gives the environment file the secrets that it lacks. A new file also gets these settings. */
export function completeEnvironmentFile(firstSettings: Record<string, string> = {}) {
  const isNew = !existsSync(FILE);
  const text = isNew ? '' : readText();
  const present = parseEnv(text);
  const secrets = { JWT_SECRET: secret(), CREDENTIALS_KEY: secret() };
  const missing = Object.entries(isNew ? { ...secrets, ...firstSettings } : secrets)
    .filter(([name]) => !present[name])
    .map(([name, value]) => `${name}=${value}\n`);
  if (missing.length === 0) return;

  const kept = text && !text.endsWith('\n') ? `${text}\n` : text;
  naming('written', () => {
    writeFileSync(`${FILE}.new`, kept + missing.join(''), { mode: 0o600, flush: true });
    renameSync(`${FILE}.new`, FILE);
  });
}

/** Some editors of Windows begin a file with a mark, which would become part of the first name. */
const readText = () => naming('read', () => readFileSync(FILE, 'utf8')).replace(/^\uFEFF/, '');

/** Whoever has to mend the file needs its place. */
function naming<Result>(action: string, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    const { message } = error as Error;
    throw new Error(`The settings in ${resolve(FILE)} cannot be ${action}: ${message}`, { cause: error });
  }
}

function secret() {
  return randomBytes(32).toString('hex');
}
