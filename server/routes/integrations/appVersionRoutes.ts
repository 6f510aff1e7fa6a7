import { Router } from 'express';
import { AppVersionController } from '../../controllers/integrations/appVersionController.ts';

/** A client asks before anybody has signed in. */
export const appVersionRoutes = Router()
  .get('/', AppVersionController.getStatus)
  .get('/compare', AppVersionController.compare);
