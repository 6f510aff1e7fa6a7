import { createSecretKey, hash } from 'node:crypto';
import jwt from 'jsonwebtoken';
import { settings } from '../../config/settings.ts';
import { HttpError } from '../../lib/errors.ts';

/** What an access token says of the user who signed in. */
export interface TokenClaims {
  user_id: number;
  username: string;
  email: string | null;
  company_id: number | null;
  roles: string[];
  /** The keys of the roles, which they keep when somebody renames them. */
  role_ids?: number[];
  /** Changes with the password, and tells nothing else of it. */
  password_mark: string;
}

export type TokenPayload = TokenClaims & { iat: number; exp: number };

const ALGORITHM = 'HS256';

/** As a key, the secret is not tried out as a certificate first, which would cost more than the rest. */
const signingKey = () => createSecretKey(settings.jwtSecret, 'utf8');

export function generateToken(claims: TokenClaims): string {
  const { user_id, username, email, company_id, roles, role_ids, password_mark } = claims;
  const signed = { user_id, username, email, company_id, roles, role_ids, password_mark };
  return jwt.sign(signed, signingKey(), {
    algorithm: ALGORITHM,
    expiresIn: settings.jwtExpiresIn as jwt.SignOptions['expiresIn'] & string,
  });
}

/** A token with its lifetime, as the client keeps them. */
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

/** What a token remembers of the password of its sign-in. The stored hash is salted, so nobody can guess from it. */
export const markPassword = (user: { password_hash: string }) =>
  hash('sha256', user.password_hash).slice(0, 16);

/** Narrower than full access: a "maestro" may do everything, but is no administrator of the company. */
export const ADMIN_ROLE_NAMES = ['admin', 'superadmin'];

export function hasAdminRole(roleNames: readonly string[]): boolean {
  return roleNames.some(name => ADMIN_ROLE_NAMES.includes(name.toLowerCase()));
}
