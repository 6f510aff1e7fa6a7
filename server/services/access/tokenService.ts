import { createSecretKey, hash } from 'node:crypto';
import jwt from 'jsonwebtoken';
import { settings } from '../../config/settings.ts';
import { HttpError } from '../../lib/errors.ts';

/** User data in an access token. */
export interface TokenClaims {
  user_id: number;
  username: string;
  email: string | null;
  company_id: number | null;
  roles: string[];
  /** Role ids, which stay valid when a role is renamed. */
  role_ids?: number[];
  /** Fingerprint of the password, so that changing the password invalidates the token. */
  password_mark: string;
}

export type TokenPayload = TokenClaims & { iat: number; exp: number };

const ALGORITHM = 'HS256';

/** A key object, because `jsonwebtoken` first tries to parse a plain text as a certificate, which is slow. */
const signingKey = () => createSecretKey(settings.jwtSecret, 'utf8');

export function generateToken(claims: TokenClaims): string {
  const { user_id, username, email, company_id, roles, role_ids, password_mark } = claims;
  const signed = { user_id, username, email, company_id, roles, role_ids, password_mark };
  return jwt.sign(signed, signingKey(), {
    algorithm: ALGORITHM,
    expiresIn: settings.jwtExpiresIn as jwt.SignOptions['expiresIn'] & string,
  });
}

/** A token with its lifetime, as in the response to the client. */
export function issueToken(claims: TokenClaims) {
  return { token: generateToken(claims), expires_in: settings.jwtExpiresIn };
}

export function verifyToken(token: string): TokenPayload {
  try {
    return jwt.verify(token, signingKey(), { algorithms: [ALGORITHM] }) as TokenPayload;
  } catch (error) {
    const isExpired = error instanceof jwt.TokenExpiredError;
    throw new HttpError(401, isExpired ? 'Token has expired' : 'Invalid token');
  }
}

/** Fingerprint of the password for tokens. It reveals nothing about the password, because the stored hash is salted. */
export const passwordFingerprintOf = (user: { password_hash: string }) =>
  hash('sha256', user.password_hash).slice(0, 16);

/** Excludes "maestro", which has full access but does not administer the company. */
export const ADMIN_ROLE_NAMES = ['admin', 'superadmin'];

export function hasAdminRole(roleNames: readonly string[]): boolean {
  return roleNames.some(name => ADMIN_ROLE_NAMES.includes(name.toLowerCase()));
}
