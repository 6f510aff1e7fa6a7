import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { settings } from '../config/settings.ts';

/** Prefix of encrypted values. Earlier versions stored plain text without it. */
const ENCRYPTED_PREFIX = 'enc:';
const CIPHER = 'aes-256-gcm';

/** Encrypts a credential of an external service with `CREDENTIALS_KEY`, which is not in the database. */
export function encryptCredential(plain: string): string {
  const nonce = randomBytes(12);
  const cipher = createCipheriv(CIPHER, key(), nonce);
  const content = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()]);
  return ENCRYPTED_PREFIX + Buffer.concat([nonce, cipher.getAuthTag(), content]).toString('base64url');
}

/** Decrypts a credential. Returns null if it was encrypted with another key. */
export function decryptCredential(stored: string): string | null {
  if (!stored.startsWith(ENCRYPTED_PREFIX)) return stored;
  try {
    const bytes = Buffer.from(stored.slice(ENCRYPTED_PREFIX.length), 'base64url');
    const decipher = createDecipheriv(CIPHER, key(), bytes.subarray(0, 12));
    decipher.setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
  } catch {
    console.error(
      'A stored credential cannot be decrypted with the present CREDENTIALS_KEY. Enter it again.',
    );
    return null;
  }
}

/** Column conversion that stores a credential encrypted. */
export const encrypted = { write: encryptCredential, read: decryptCredential };

/** Prefix of masked credentials. */
const MASK = '…';

/** Masks a credential for the client. Shows the last characters if it is long enough, so that users recognize it. */
export const maskCredential = (plain: string, minLength: number) =>
  MASK + (plain.length < minLength ? '' : plain.slice(-4));

/** True for a masked credential, which a form sends back unchanged: it is no new value. */
export const isMaskedCredential = (value: unknown) => String(value).startsWith(MASK);

/** Value of the header `Authorization` for basic authentication. */
export const basicAuthorization = (name: string, password: string) =>
  `Basic ${Buffer.from(`${name}:${password}`).toString('base64')}`;

function key() {
  return createHash('sha256').update(settings.credentialsKey).digest();
}
