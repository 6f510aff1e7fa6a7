import { Router } from 'express';
import { ActivityController } from '../controllers/activityController.ts';
import { short } from '../middleware/aside.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';

const canRead = can('activities', 'read');

export const activityRoutes = Router()
  .use(authenticate)
  .get('/filters/actions', canRead, ActivityController.getUniqueActions)
  .get('/filters/entity-types', canRead, ActivityController.getUniqueEntityTypes)
  .get('/', canRead, ActivityController.getAllActivities)
  .get('/:id', canRead, short, ActivityController.getActivityById);
