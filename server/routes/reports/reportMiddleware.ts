import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { reportRead } from '../../middleware/readPriority.ts';
import type { ActivitySubject } from '../../services/activityService.ts';

/** An open screen repeats its requests every few seconds. One entry in the activity log per interval is enough. */
const VIEW_LOG_INTERVAL_MINUTES = 5;

/** Middleware for reports: sign-in, right to read, activity log, and queueing as a long read. */
export const reportMiddleware = (resource: Parameters<typeof can>[0], entityType: ActivitySubject) => [
  authenticate,
  can(resource, 'read'),
  activityMiddleware({ action: 'view', entityType }, VIEW_LOG_INTERVAL_MINUTES),
  reportRead,
];
