import type { RequestHandler } from 'express';
import { type ActivityAction, type ActivitySubject, writeLog } from '../services/activityService.ts';

interface Activity {
  action: ActivityAction;
  entityType: ActivitySubject;
}

/**
 * Records an activity of the signed-in user, whatever the response. `restingMinutes` is the minimum interval between
 * two records of one user, for requests that screens repeat by themselves.
 */
export function activityMiddleware(activity: Activity, restingMinutes = 0): RequestHandler {
  const lastRecords = new Map<number, number>();
  return async ({ user: { user_id }, params }, _response, next) => {
    const last = lastRecords.get(user_id) ?? Number.NEGATIVE_INFINITY;
    const isResting = performance.now() - last < restingMinutes * 60_000;
    if (isResting) return next();
    if (restingMinutes > 0) lastRecords.set(user_id, performance.now());
    try {
      await writeLog({ ...activity, userId: user_id, entityId: params.id });
    } catch (error) {
      console.error('Activity middleware error:', error);
    }
    next();
  };
}
