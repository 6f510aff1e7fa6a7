import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { settings } from '../config/settings.ts';

/** Marks an encrypted value; one without it was stored by an older version in plain text. */
const MARK = 'enc:';
const CIPHER = 'aes-256-gcm';

/** Encrypts a credential of an outside service under the key that the server holds outside the database. */
export function encryptCredential(plain: string): string {
  const nonce = randomBytes(12);
  const cipher = createCipheriv(CIPHER, key(), nonce);
  const content = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()]);
  return MARK + Buffer.concat([nonce, cipher.getAuthTag(), content]).toString('base64url');
}

/** The plain credential, or none when it was stored under another key. */
export function decryptCredential(stored: string): string | null {
  if (!stored.startsWith(MARK)) return stored;
  try {
    const bytes = Buffer.from(stored.slice(MARK.length), 'base64url');
    const decipher = createDecipheriv(CIPHER, key(), bytes.subarray(0, 12));
    decipher.setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
  } catch (error) {
    console.error('A stored credential cannot be read with the present CREDENTIALS_KEY:', error);
    return null;
  }
}

/** How a column keeps a credential. */
export const encrypted = { write: encryptCredential, read: decryptCredential };

/** Stands for the part of a credential that is not shown. */
const HIDDEN = '…';

/** A credential as it may leave the server: of one that is long enough the end, by which its owner knows it. */
export const shownCredential = (plain: string, leastLength: number) =>
  HIDDEN + (plain.length < leastLength ? '' : plain.slice(-4));

/** What was shown comes back when somebody saves the form, and is no new value. */
export const isShownCredential = (value: unknown) => String(value).startsWith(HIDDEN);

/** Tells an outside service name and password in the header "Authorization". */
export const basicAuthorization = (name: string, password: string) =>
  `Basic ${Buffer.from(`${name}:${password}`).toString('base64')}`;

function key() {
  return createHash('sha256').update(settings.credentialsKey).digest();
}
