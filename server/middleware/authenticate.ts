import type { Request, RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import { HandlerError, HttpError } from '../lib/errors.ts';
import { inNameOf } from '../lib/turnstile.ts';
import { markPassword, type TokenPayload, verifyToken } from '../services/access/tokenService.ts';

/** The signed-in user, as every handler behind `authenticate` finds it. */
export interface RequestUser extends TokenPayload {
  /** The company that the user belongs to now. */
  company_id: number | null;
  /** The roles that the user had at the sign-in and still has, by the names that they have now, in lower case. */
  roles: string[];
}

declare module 'express-serve-static-core' {
  interface Request {
    user: RequestUser;
  }
}

const failing = {
  log: 'Auth middleware error:',
  message: 'Internal server error during authentication',
};

/** Lets only signed-in users of active companies pass, and attaches who asks. */
export const authenticate: RequestHandler = async (request, response, next) => {
  const token = tokenOf(request);
  if (!token) return response.status(401).json({ success: false, message: 'Access token is required' });
  try {
    request.user = await findRequestUser(verifyToken(token));
  } catch (error) {
    throw new HandlerError(error, failing);
  }
  inNameOf(request.user.company_id, next);
};

export const tokenOf = ({ headers }: Request) => (headers.authorization ?? '').split(' ')[1];

interface UserRow {
  password_hash: string;
  company_id: number | null;
  is_active: number | null;
  role_id: number;
  stands_for: number | null;
  role_name: string | null;
}

/**
 * Company, roles and password are read anew for each request, so that whoever is shut out, loses a right or has stolen
 * a token notices at once.
 */
async function findRequestUser(payload: TokenPayload): Promise<RequestUser> {
  // One row for each role.
  const rows = await db.select<UserRow>(
    `SELECT users.password_hash, users.company_id, companies.is_active,
       roles.role_id, roles.stands_for, roles.name AS role_name
     FROM users
     LEFT JOIN companies ON companies.company_id = users.company_id
     LEFT JOIN user_roles ON user_roles.user_id = users.user_id
     LEFT JOIN roles ON roles.role_id = user_roles.role_id
     WHERE users.user_id = ? AND users.deleted_at IS NULL`,
    [payload.user_id],
  );
  const [user] = rows;
  if (!user) throw new HttpError(401, 'Invalid token');
  if (markPassword(user) !== payload.password_mark) {
    throw new HttpError(401, 'The password was changed. Please sign in again');
  }
  if (user.is_active === 0) throw new HttpError(403, 'Company is inactive');
  const held = rows.filter(row => isNamedBy(payload, row));
  return {
    ...payload,
    company_id: user.company_id ?? payload.company_id,
    roles: lowerCased(held.map(row => row.role_name)),
    role_ids: held.map(row => row.role_id),
  };
}

/** Somebody may have renamed the role since the sign-in. Tokens of earlier versions have the names alone. */
const isNamedBy = ({ role_ids, roles }: TokenPayload, { role_id, stands_for, role_name }: UserRow) =>
  role_ids?.some(key => key === role_id || key === stands_for) ??
  lowerCased(roles).includes(role_name?.toLowerCase() ?? '');

const lowerCased = (roles: unknown): string[] =>
  Array.isArray(roles) ? roles.filter(role => typeof role === 'string').map(role => role.toLowerCase()) : [];
