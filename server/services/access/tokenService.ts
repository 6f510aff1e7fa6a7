import { createSecretKey } from 'node:crypto';
import jwt from 'jsonwebtoken';
import { settings } from '../../config/settings.ts';
import { HttpError } from '../../lib/errors.ts';
import { Role } from '../../model/access/role.ts';

/** What an access token says of the user who signed in. */
export interface TokenClaims {
  user_id: number;
  username: string;
  email: string | null;
  company_id: number | null;
  roles: string[];
}

export type TokenPayload = TokenClaims & { iat: number; exp: number };

const ALGORITHM = 'HS256';

/** As a key, the secret is not tried out as a certificate first, which would cost more than the rest. */
const signingKey = () => createSecretKey(settings.jwtSecret, 'utf8');

export function generateToken({ user_id, username, email, company_id, roles }: TokenClaims): string {
  return jwt.sign({ user_id, username, email, company_id, roles }, signingKey(), {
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

/** A new token for a signed-in user, with the roles that the user has by now. */
export async function refreshUserToken(user: TokenClaims) {
  const roles = await Role.findAll({ where: { 'users.user_id': user.user_id } });
  return issueToken({ ...user, roles: roles.map(({ name }) => name.toLowerCase()) });
}

/** Narrower than full access: a "maestro" may do everything, but is no administrator of the company. */
export function hasAdminRole(roleNames: readonly string[]): boolean {
  return roleNames.some(name => ['admin', 'superadmin'].includes(name.toLowerCase()));
}
