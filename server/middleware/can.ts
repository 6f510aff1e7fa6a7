/*
 * Guards routes by permission: `can` turns a resource and action into a test, and `allow` wraps a
 * test as middleware that passes the request on or answers 401, 403 or 500. `request.user` has to
 * be set before it runs.
 */
import type { Request, RequestHandler } from 'express';
import { isBusy, isDatabaseConnectionError } from '../lib/errors.ts';
import { hasPermission } from '../services/access/permissionService.ts';
import type { ActionOf, Resource } from '../utils/permissionCatalog.ts';

/** Requires a permission, by the roles of the user. */
export const can = <R extends Resource>(resource: R, action: ActionOf<R>) =>
  allow(({ user }) => hasPermission(user, resource, action));

/** Requires that the test returns true; otherwise the response is 403. */
export function allow(test: (request: Request) => Promise<boolean>): RequestHandler {
  return async (request, response, next) => {
    if (!request.user?.roles) return response.status(401).json({ success: false, message: 'Unauthorized' });
    try {
      if (await test(request)) return next();
    } catch (error) {
      // Rethrown for the global error handler, which answers 503; the 500 below would present a
      // passing overload as a failed permission check.
      if (isDatabaseConnectionError(error) || isBusy(error)) throw error;
      console.error('Permission middleware error:', error);
      const { message } = error as Error;
      return response
        .status(500)
        .json({ success: false, message: 'Error validating permissions', error: message });
    }
    response.status(403).json({ success: false, message: 'Forbidden' });
  };
}
