import { Router } from 'express';
import { ActivityController } from '../controllers/activityController.ts';
import { aside } from '../middleware/aside.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';

const canRead = can('activities', 'read');

export const activityRoutes = Router()
  .use(authenticate)
  .get('/filters/actions', canRead, aside, ActivityController.getUniqueActions)
  .get('/filters/entity-types', canRead, aside, ActivityController.getUniqueEntityTypes)
  .get('/', canRead, aside, ActivityController.getAllActivities)
  .get('/:id', canRead, ActivityController.getActivityById);
