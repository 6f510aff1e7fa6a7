import type { Request, RequestHandler, Response } from 'express';
import { db } from '../lib/database.ts';
import { HttpError, isDatabaseConnectionError, isDiskFull } from '../lib/errors.ts';
import { type TokenPayload, verifyToken } from '../services/access/tokenService.ts';

/** The signed-in user, as every handler behind `authenticate` finds it. */
export interface RequestUser extends TokenPayload {
  /** The company that the user belongs to now. */
  company_id: number | null;
  /** The names of the roles, in lower case, that the user had at the sign-in and still has. */
  roles: string[];
}

declare module 'express-serve-static-core' {
  interface Request {
    user: RequestUser;
  }
}

/** Lets only signed-in users of active companies pass, and attaches who asks. */
export const authenticate: RequestHandler = async (request, response, next) => {
  const token = tokenOf(request);
  if (!token) return refuse(response, 401, 'Access token is required');
  try {
    request.user = await findRequestUser(verifyToken(token));
  } catch (error) {
    if (isDatabaseConnectionError(error) || isDiskFull(error)) throw error;
    console.error('Auth middleware error:', error);
    if (error instanceof HttpError) return refuse(response, error.status, error.message);
    return refuse(response, 500, 'Internal server error during authentication');
  }
  next();
};

export const tokenOf = ({ headers }: Request) => (headers.authorization ?? '').split(' ')[1];

function refuse(response: Response, status: number, message: string) {
  response.status(status).json({ success: false, message });
}

interface UserRow {
  company_id: number | null;
  is_active: number | null;
  role_name: string | null;
}

/** Company and roles are read anew for each request, so that whoever is shut out or loses a right notices at once. */
async function findRequestUser(payload: TokenPayload): Promise<RequestUser> {
  // One row for each role.
  const rows = await db.select<UserRow>(
    `SELECT users.company_id, companies.is_active, roles.name AS role_name FROM users
     LEFT JOIN companies ON companies.company_id = users.company_id
     LEFT JOIN user_roles ON user_roles.user_id = users.user_id
     LEFT JOIN roles ON roles.role_id = user_roles.role_id WHERE users.user_id = ?`,
    [payload.user_id],
  );
  const [user] = rows;
  if (!user) throw new HttpError(401, 'Invalid token');
  if (user.is_active === 0) throw new HttpError(403, 'Company is inactive');
  const held = lowerCased(rows.map(row => row.role_name));
  return {
    ...payload,
    company_id: user.company_id ?? payload.company_id,
    roles: lowerCased(payload.roles).filter(role => held.includes(role)),
  };
}

const lowerCased = (roles: unknown): string[] =>
  Array.isArray(roles) ? roles.filter(role => typeof role === 'string').map(role => role.toLowerCase()) : [];
