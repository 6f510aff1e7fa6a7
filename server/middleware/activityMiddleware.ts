import type { RequestHandler } from 'express';
import { writeLog } from '../services/activityService.ts';

/** Records that the signed-in user asked for something, whatever the handler answers afterwards. */
export function activityMiddleware(activity: { action: string; entityType: string }): RequestHandler {
  return async ({ user, params }, _response, next) => {
    try {
      await writeLog({ ...activity, userId: user.user_id, entityId: params.id });
    } catch (error) {
      console.error('Activity middleware error:', error);
    }
    next();
  };
}
