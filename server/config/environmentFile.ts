import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { parseEnv } from 'node:util';

const FILE = '.env';

/** Reads the environment file of the working directory, if any. What the environment already says wins. */
export function loadEnvironmentFile() {
  if (!existsSync(FILE)) return;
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
  writeFileSync(`${FILE}.new`, kept + missing.join(''), { mode: 0o600, flush: true });
  renameSync(`${FILE}.new`, FILE);
}

/** Some editors of Windows begin a file with a mark, which would become part of the first name. */
const readText = () => readFileSync(FILE, 'utf8').replace(/^\uFEFF/, '');

function secret() {
  return randomBytes(32).toString('hex');
}
