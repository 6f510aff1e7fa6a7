/*
 * Gives read access to recorded activities and to the values for filtering them. A single right
 * covers all routes.
 */
import { Router } from 'express';
import { ActivityController } from '../controllers/activityController.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';
import { shortRead } from '../middleware/readPriority.ts';

const canRead = can('activities', 'read');

/**
 * The filter paths have two segments, so `/:id` cannot catch them.
 */
export const activityRoutes = Router()
  .use(authenticate)
  .get('/filters/actions', canRead, ActivityController.getUniqueActions)
  .get('/filters/entity-types', canRead, ActivityController.getUniqueEntityTypes)
  .get('/', canRead, ActivityController.getAllActivities)
  .get('/:id', canRead, shortRead, ActivityController.getActivityById);
