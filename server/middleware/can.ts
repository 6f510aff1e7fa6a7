import type { RequestHandler } from 'express';
import { hasPermission } from '../services/permissionService.ts';
import type { ActionOf, Resource } from '../utils/permissionCatalog.ts';

/** Lets only those pass whose roles allow the action. */
export function can<R extends Resource>(resource: R, action: ActionOf<R>): RequestHandler {
  return async ({ user }, response, next) => {
    if (!user?.roles) return response.status(401).json({ success: false, message: 'Unauthorized' });
    try {
      if (await hasPermission(user.roles, resource, action)) return next();
    } catch (error) {
      console.error('Permission middleware error:', error);
      const { message } = error as Error;
      return response
        .status(500)
        .json({ success: false, message: 'Error validating permissions', error: message });
    }
    response.status(403).json({ success: false, message: 'Forbidden' });
  };
}
