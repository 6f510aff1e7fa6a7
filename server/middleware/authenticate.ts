import type { Request, RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import { HandlerError, HttpError } from '../lib/errors.ts';
import { runAsCaller } from '../lib/fairSemaphore.ts';
import type { RequestUser } from '../services/access/requestUser.ts';
import { passwordFingerprintOf, type TokenPayload, verifyToken } from '../services/access/tokenService.ts';
import { addUserToLogContext } from '../utils/logger.ts';

declare module 'express-serve-static-core' {
  interface Request {
    /** The signed-in user, set by `authenticate`. */
    user: RequestUser & TokenPayload;
  }
}

const failing = {
  log: 'Auth middleware error:',
  message: 'Internal server error during authentication',
};

/** Requires a signed-in user of an active company, and sets `request.user`. */
export const authenticate: RequestHandler = async (request, response, next) => {
  const token = tokenOf(request);
  if (!token) return response.status(401).json({ success: false, message: 'Access token is required' });
  try {
    const payload = verifyToken(token);
    request.user = await runAsCaller(payload.company_id, () => findRequestUser(payload));
  } catch (error) {
    throw new HandlerError(error, failing);
  }
  addUserToLogContext(request.user);
  runAsCaller(request.user.company_id, next);
};

/**
 * Signs out users who have lost all the roles that they had at sign-in, because new roles count only from the next
 * sign-in. For requests that load the user's profile. Losing only a permission does not sign the user out.
 */
export const requireRole: RequestHandler = ({ user }, _response, next) => {
  if (user.roles.length === 0) throw new HttpError(401, 'Your role was changed. Please sign in again');
  next();
};

export const tokenOf = ({ headers }: Request) => (headers.authorization ?? '').split(' ')[1];

/** Only the oldest roles count: a token with more of them would be too long for a request. */
const MAX_ROLES = 2000;

interface UserRow {
  password_hash: string;
  company_id: number | null;
  is_active: number | null;
  role_id: number;
  stands_for: number | null;
  role_name: string | null;
}

/**
 * Loads company, roles and password for each request, so that a blocked company, a revoked right or a new password
 * takes effect at once, also for stolen tokens.
 */
async function findRequestUser(payload: TokenPayload): Promise<RequestUser & TokenPayload> {
  // One row for each role.
  const rows = await db.select<UserRow>(
    `SELECT users.password_hash, users.company_id, companies.is_active,
       roles.role_id, roles.stands_for, roles.name AS role_name
     FROM users
     LEFT JOIN companies ON companies.company_id = users.company_id
     LEFT JOIN user_roles ON user_roles.user_id = users.user_id
     LEFT JOIN roles ON roles.role_id = user_roles.role_id
     WHERE users.user_id = ? AND users.deleted_at IS NULL
     ORDER BY user_roles.user_role_id LIMIT ${MAX_ROLES}`,
    [payload.user_id],
  );
  const [user] = rows;
  if (!user) throw new HttpError(401, 'Invalid token');
  if (passwordFingerprintOf(user) !== payload.password_mark) {
    throw new HttpError(401, 'The password was changed. Please sign in again');
  }
  if (user.is_active === 0) throw new HttpError(403, 'Company is inactive');
  const currentRoles = rows.filter(isInToken(payload));
  return {
    ...payload,
    company_id: user.company_id ?? 0,
    roles: lowerCased(currentRoles.map(row => row.role_name)),
    role_ids: currentRoles.map(row => row.role_id),
  };
}

/** Matches roles by key, as they may have been renamed since the sign-in. Older tokens contain only names. */
function isInToken({ role_ids, roles }: TokenPayload) {
  const keys = role_ids && new Set<number | null>(role_ids);
  const names = new Set(lowerCased(roles));
  return ({ role_id, stands_for, role_name }: UserRow) =>
    keys ? keys.has(role_id) || keys.has(stands_for) : names.has(role_name?.toLowerCase() ?? '');
}

const lowerCased = (roles: unknown): string[] =>
  Array.isArray(roles) ? roles.filter(role => typeof role === 'string').map(role => role.toLowerCase()) : [];
