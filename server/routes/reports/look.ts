import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { report } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import type { ActivitySubject } from '../../services/activityService.ts';

/** An open screen asks every few seconds, and one record of it is enough. */
const RESTING_MINUTES = 5;

/** Before a handler that only shows something, and may read for long. */
export const look = (resource: Parameters<typeof can>[0], entityType: ActivitySubject) => [
  authenticate,
  can(resource, 'read'),
  activityMiddleware({ action: 'view', entityType }, RESTING_MINUTES),
  report,
];
