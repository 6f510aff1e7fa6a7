import type { RequestHandler, Response } from 'express';
import { db } from '../lib/database.ts';
import { HttpError } from '../lib/errors.ts';
import { type TokenPayload, verifyToken } from '../services/access/tokenService.ts';

/** The signed-in user, as every handler behind `authenticate` finds it. */
export interface RequestUser extends TokenPayload {
  /** The company that the user belongs to now. */
  company_id: number | null;
  /** The names of the user's roles, in lower case. */
  roles: string[];
}

declare module 'express-serve-static-core' {
  interface Request {
    user: RequestUser;
  }
}

/** Lets only signed-in users of active companies pass, and attaches who asks. */
export const authenticate: RequestHandler = async (request, response, next) => {
  const [, token] = (request.headers.authorization ?? '').split(' ');
  if (!token) return refuse(response, 401, 'Access token is required');
  try {
    request.user = await findRequestUser(verifyToken(token));
  } catch (error) {
    console.error('Auth middleware error:', error);
    if (error instanceof HttpError) return refuse(response, error.status, error.message);
    return refuse(response, 500, 'Internal server error during authentication');
  }
  next();
};

function refuse(response: Response, status: number, message: string) {
  response.status(status).json({ success: false, message });
}

/** The company is read anew for each request, so that a deactivated one is shut out at once. */
async function findRequestUser(payload: TokenPayload): Promise<RequestUser> {
  const [user] = await db.select<{ company_id: number | null; is_active: number | null }>(
    `SELECT users.company_id, companies.is_active FROM users
     LEFT JOIN companies ON companies.company_id = users.company_id WHERE users.user_id = ?`,
    [payload.user_id],
  );
  if (!user) throw new HttpError(401, 'Invalid token');
  if (user.is_active === 0) throw new HttpError(403, 'Company is inactive');
  return {
    ...payload,
    company_id: user.company_id ?? payload.company_id,
    roles: lowerCased(payload.roles),
  };
}

const lowerCased = (roles: unknown): string[] =>
  Array.isArray(roles) ? roles.filter(role => typeof role === 'string').map(role => role.toLowerCase()) : [];
